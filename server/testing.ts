import { administrator } from '../src/api/records/chat'
import { TYPES, type CustomMessagePayload } from '../src/chat/client/types'
import { createApp } from './app'
import { newId } from './storage/records'
import { idempotencyHeader } from './http/idempotency'
import { openServices, type Services } from './services'

interface Answer {
  code: number
  msg: string
  // The type depends on the request.
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  data: any
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  rows: any[]
  total: number
}

/**
 * The business notices in a user's chat: those of the company first, then those of people, each oldest first. The
 * sample company begins with some.
 */
export const noticesTo = ({ db, people }: Services, userName: string) =>
  (
    db
      .prepare('select payload from chat_message where type = ? and receiver = ? order by sender desc, seq')
      .all(TYPES.CUSTOM, people.byUserName(userName).userCode) as { payload: string }[]
  )
    .map(({ payload }) => JSON.parse(payload) as CustomMessagePayload)
    .map(({ description, data }) => ({ description, ...JSON.parse(data) }))

/** Messages from the company to a user, oldest first. */
export const textsTo = ({ db, people }: Services, userName: string) =>
  (
    db
      .prepare('select payload from chat_message where type = ? and sender = ? and receiver = ? order by seq')
      .all(TYPES.TEXT, administrator, people.byUserName(userName).userCode) as { payload: string }[]
  ).map(({ payload }) => (JSON.parse(payload) as { text: string }).text)

/** A company server in memory. `as('chenyn')` sends requests as that user, `as()` without a session. */
export async function openCompany(options: Parameters<typeof openServices>[0] = {}) {
  const services = openServices({ ...options, isInMemory: true })
  const { app } = await createApp(services)

  const as = (userName?: string) =>
    withToken(userName ? services.sessions.start(services.people.byUserName(userName).userId) : '')

  function withToken(token: string) {
    const send = async (
      method: string,
      path: string,
      data?: unknown,
      idempotencyKey = '',
    ): Promise<Answer> => {
      await services.jobQueue.settle()
      const response = await app.request(`/api${path}`, {
        method,
        headers: { Authorization: token, [idempotencyHeader]: idempotencyKey },
        body: data === undefined || data instanceof FormData ? data : JSON.stringify(data),
      })
      await services.jobQueue.settle()
      return response.json()
    }
    return {
      token,
      get: (path: string) => send('GET', path),
      post: (path: string, data: unknown = {}) => send('POST', path, data),
      put: (path: string, data: unknown = {}) => send('PUT', path, data),
      /** A form whose responses get lost: each request submits it again with the same idempotency key. */
      lossyForm() {
        let sentAt = 0
        const form = newId()
        const nextKey = () => `${form};${++sentAt};${sentAt}`
        return {
          post: (path: string, data: unknown) => send('POST', path, data, nextKey()),
          put: (path: string, data: unknown) => send('PUT', path, data, nextKey()),
        }
      },
      upload(path: string, file: File, fields: Record<string, string> = {}) {
        const form = new FormData()
        for (const [name, value] of Object.entries(fields)) form.append(name, value)
        form.append('file', file)
        return send('POST', path, form)
      },
      del: (path: string, data?: unknown) => send('DELETE', path, data),
    }
  }

  return { services, app, as, withToken }
}
