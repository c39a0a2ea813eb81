import { administrator } from '../src/api/records/chat'
import { TYPES, type CustomMessagePayload } from '../src/chat/client/types'
import { createCompany } from './app'
import { newId } from './records'
import { markHeader } from './repeats'
import { openServices, type Services } from './services'

/** What tests read of an answer. */
interface Answer {
  code: number
  msg: string
  // Each test knows the answers it asks for.
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  data: any
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  rows: any[]
  total: number
}

/**
 * The business notices in someone's chat: those of the company first, then those of people, each the oldest first. The
 * sample company begins with some.
 */
export const noticesTo = ({ db, people }: Services, userName: string) =>
  (
    db
      .prepare('select payload from chat_message where type = ? and receiver = ? order by sender desc, seq')
      .all(TYPES.CUSTOM, people.called(userName).userCode) as { payload: string }[]
  )
    .map(({ payload }) => JSON.parse(payload) as CustomMessagePayload)
    .map(({ description, data }) => ({ description, ...JSON.parse(data) }))

/** What the company has written to someone, the oldest first. */
export const textsTo = ({ db, people }: Services, userName: string) =>
  (
    db
      .prepare('select payload from chat_message where type = ? and sender = ? and receiver = ? order by seq')
      .all(TYPES.TEXT, administrator, people.called(userName).userCode) as { payload: string }[]
  ).map(({ payload }) => (JSON.parse(payload) as { text: string }).text)

/** A company server in memory. `as('chenyn')` asks it as that person, `as()` as a stranger. */
export async function openCompany(options: Parameters<typeof openServices>[0] = {}) {
  const services = openServices({ ...options, memory: true })
  const { company } = await createCompany(services)

  const as = (userName?: string) =>
    withToken(userName ? services.sessions.start(services.people.called(userName).userId) : '')

  function withToken(token: string) {
    const ask = async (method: string, path: string, data?: unknown, mark = ''): Promise<Answer> => {
      await services.agenda.settle()
      const response = await company.request(`/api${path}`, {
        method,
        headers: { Authorization: token, [markHeader]: mark },
        body: data === undefined || data instanceof FormData ? data : JSON.stringify(data),
      })
      await services.agenda.settle()
      return response.json()
    }
    return {
      token,
      get: (path: string) => ask('GET', path),
      post: (path: string, data: unknown = {}) => ask('POST', path, data),
      put: (path: string, data: unknown = {}) => ask('PUT', path, data),
      /** A form whose answers get lost: it is changed and saved again, under the same mark. */
      lossyForm() {
        let sentAt = 0
        const form = newId()
        const mark = () => `${form};${++sentAt};${sentAt}`
        return {
          post: (path: string, data: unknown) => ask('POST', path, data, mark()),
          put: (path: string, data: unknown) => ask('PUT', path, data, mark()),
        }
      },
      upload(path: string, file: File, fields: Record<string, string> = {}) {
        const form = new FormData()
        for (const [name, value] of Object.entries(fields)) form.append(name, value)
        form.append('file', file)
        return ask('POST', path, form)
      },
      del: (path: string, data?: unknown) => ask('DELETE', path, data),
    }
  }

  return { services, company, as, withToken }
}
