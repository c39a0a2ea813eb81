import { Hono } from 'hono'
import { z } from 'zod'
import { body, ok, Refused } from '../http/responses'
import { Records } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import type { RouteEnv, Services } from '../services'

const sampleWords = ['赌博', '诈骗', '色情', '毒品', '枪支']
const wordsOf = ({ db }: Pick<Services, 'db'>) => new Records<{ word: string }>(db, 'sensitive-word')

export const migrations = {
  'sensitive words'(services: Services) {
    for (const word of sampleWords) wordsOf(services).insert({ word }, { companyId: '' })
  },
}

const form = z.object({ checkText: z.string().default(''), checkType: z.string().max(20).default('内容') })

export function routes(services: Services) {
  const words = wordsOf(services)
  return new Hono<RouteEnv>().post('/sensitive/workds/check', async c => {
    const { checkText, checkType } = await body(c, form)
    // Titles and comments aren't HTML, so text that looks like a tag is checked too.
    const texts = [checkText, textOfHtml(checkText)].map(text => text.replaceAll(/\s/g, ''))
    const found = words.list().filter(({ word }) => texts.some(text => text.includes(word)))
    if (found.length) throw new Refused(`${checkType}含有敏感词：${found.map(({ word }) => word).join('、')}`)
    return ok(c)
  })
}
