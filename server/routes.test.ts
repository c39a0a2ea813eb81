import { expect, it } from 'vitest'
import { openCompany } from './testing'

/** What can be used without a session. Whoever adds a route here has thought about what it gives away. */
const openRoutes = [
  'GET /api/captchaImage',
  'GET /api/getSmsCode',
  'GET /api/getSmsCodeNew',
  'GET /api/selectMoreCompany/:name',
  'POST /api/login',
  'POST /api/resetPwd',
  'POST /api/weixin/appWxinLogin',
  'POST /api/weixin/appBindPhone',
  'POST /api/autoBindLogin',
  'POST /api/admin/company/v1/checkCompanyCode',
  'POST /api/system/user/register',
  'POST /api/system/company/request',
  'GET /api/fm/v1/privacyPolicy',
  'GET /api/system/dict/data/list',
  // Pictures and players send no token: the names of files can't be guessed.
  'ALL /files/:name',
  'GET /files/:name',
  'GET /oss/banner/:name{[0-9]+\\.svg}',
  // Opened with a code for one use.
  'GET /webView/file',
]

const { company } = await openCompany()

const routes = [...new Set(company.routes.map(({ method, path }) => `${method} ${path}`))].filter(
  route => !/^ALL .*\*$/.test(route),
)

async function call(route: string, token: string, id = '1', data: object = {}) {
  const [method, path] = route.split(' ')
  const url = path.replace(/:\w+(\{[^}]*\})?\??|\*/g, id)
  const isGet = method === 'GET'
  const query = new URLSearchParams(Object.entries(data).map(([name, value]) => [name, String(value)]))
  const response = await company.request(isGet ? `${url}?${query}` : url, {
    method,
    headers: { Authorization: token },
    body: isGet ? undefined : JSON.stringify(data),
  })
  return response.text()
}

it('lets strangers reach the open routes only', async () => {
  const reached: string[] = []
  for (const route of routes) {
    const answer = await call(route, 'no-session')
    if (!openRoutes.includes(route) && !answer.includes('"code":1002')) reached.push(route)
  }
  expect(reached).toEqual([])
})
