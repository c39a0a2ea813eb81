import { Hono } from 'hono'
import { z } from 'zod'
import { body, change, listQuery, streamList, okStream, streamPage, readJson } from '../http/responses'
import type { RouteEnv, Services } from '../services'

const pin = z.object({ imId: z.string(), content: z.string() })
const pinnedMessage = z.object({ ID: z.string() })
const pinsQuery = listQuery({ imId: z.string().default('') })

/** Messages pinned above a group's chat. Other members see each one until they confirm it. */
export const routes = ({ chat: { pins } }: Services) =>
  new Hono<RouteEnv>()
    // Only the message's id is taken from the phone. The rest comes from the chat's database.
    .post('/im/topMsg/addMsg', async c => {
      const { imId, content } = await body(c, pin)
      const message = pinnedMessage.safeParse(readJson(content)).data?.ID ?? ''
      return change(c, () => pins.add(c.get('user'), imId, message))
    })
    .post('/im/topMsg/queryUnReadImTopMsg', async c => {
      const { imId } = await c.req.parseBody()
      return okStream(c, streamList(pins.unread(c.get('user'), String(imId ?? ''))))
    })
    .post('/im/topMsg/queryImTopMsgPage', async c => {
      const { imId, ...page } = await body(c, pinsQuery)
      return okStream(c, streamPage(pins.page(c.get('user'), imId, page)))
    })
    .delete('/im/topMsg/:id', c => change(c, () => pins.remove(c.get('user'), c.req.param('id'))))
    .post('/imTopMsgRead/confirmReadTopMsg/:id', c =>
      change(c, () => pins.confirm(c.get('user'), c.req.param('id'))),
    )
