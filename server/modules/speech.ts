import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Hono } from 'hono'
import { ok } from '../answers'
import type { CompanyEnv, Services } from '../services'
import { wordsOf } from '../speech'
import { receiveFile } from '../uploads'

/** Voice input: the recording is not kept. */
export const routes = (services: Services) =>
  new Hono<CompanyEnv>().post('/office/meeting/recordingToText', async c => {
    const { path } = await receiveFile(c, services)
    try {
      return ok(c, await wordsOf(path, services))
    } finally {
      await rm(join(services.files, basename(path)), { force: true })
    }
  })
