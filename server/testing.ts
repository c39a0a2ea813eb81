import { createCompany } from './app'
import { openServices } from './services'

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

/** A company server in memory. `as('chenyn')` asks it as that person, `as()` as a stranger. */
export async function openCompany(options: Parameters<typeof openServices>[0] = {}) {
  const services = openServices({ ...options, memory: true })
  const { company } = await createCompany(services)

  function as(userName?: string) {
    const account = userName && services.people.accounts.find({ where: { userName } })
    if (userName && !account) throw new Error(`Nobody is called ${userName}`)
    return withToken(account ? services.sessions.start(account.id) : '')
  }

  function withToken(token: string) {
    const ask = async (method: string, path: string, data?: unknown): Promise<Answer> => {
      const response = await company.request(`/api${path}`, {
        method,
        headers: { Authorization: token },
        body: data === undefined || data instanceof FormData ? data : JSON.stringify(data),
      })
      return response.json()
    }
    return {
      token,
      get: (path: string) => ask('GET', path),
      post: (path: string, data: unknown = {}) => ask('POST', path, data),
      put: (path: string, data: unknown = {}) => ask('PUT', path, data),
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
