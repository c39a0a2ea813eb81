import { Hono } from 'hono'
import { ok } from '../http/responses'
import { banners, drawBanner } from '../app-info/banners'
import { privacyPolicy } from '../app-info/privacyPolicy'
import type { RouteEnv, Services } from '../services'
import { serverAddress } from '../settings'

/** Whether a version such as "2.10.0" is newer than another. */
function isNewer(version: string, than: string) {
  const [one, other] = [version, than].map(text => text.split('.').map(Number))
  const index = one.findIndex((part, index) => part !== (other[index] ?? 0))
  return index >= 0 && one[index] > (other[index] ?? 0)
}

export const routes = ({ settings }: Services) =>
  new Hono<RouteEnv>()
    .get('/app/version/v1/checkUpdateVersion', c => {
      const { os = '', version = '' } = c.req.query()
      // Only the installed apps need updates.
      const hasUpdate = ['android', 'ios'].includes(os) && isNewer(settings.newestApp.version, version)
      return ok(c, hasUpdate ? settings.newestApp : null)
    })
    .get('/system/picture/list', c => {
      const list =
        c.req.query('picType') === 'app_banner'
          ? banners.map((_, index) => ({
              picUrl: `${serverAddress(settings, c.req)}/oss/banner/${index}.svg`,
            }))
          : []
      return ok(c, { list, total: list.length })
    })

export const openRoutes = () => new Hono<RouteEnv>().get('/fm/v1/privacyPolicy', c => ok(c, privacyPolicy))

export const pages = () =>
  new Hono().get('/oss/banner/:name{[0-9]+\\.svg}', c => {
    const banner = banners[parseInt(c.req.param('name'))]
    return banner
      ? c.body(drawBanner(banner), 200, { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=86400' })
      : c.notFound()
  })
