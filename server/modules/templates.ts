import { Hono, type Context } from 'hono'
import { z } from 'zod'
import type { CommunityTemplate, CompanyTemplate } from '../../src/api/records/templates'
import { listQuery, ok, query } from '../http/responses'
import { Records } from '../storage/records'
import { communityTemplates, companyTemplates } from '../seed/templates'
import type { RouteEnv, Services } from '../services'

/** A text to start with. What the community shares belongs to no company. */
interface Template {
  name: string
  /** What it is written for: a report (0), a welcome (1), a post (2), … */
  businessType: number
  content: string
  /** Whom it fits within its company, from 1. */
  classify?: CompanyTemplate['classify']
  industryName?: string
}

const templatesOf = ({ db }: Services) =>
  new Records<Template>(db, 'text-template', { fields: ['name', 'businessType'] })

export const migrations = {
  'shared templates'(services: Services) {
    for (const template of communityTemplates) templatesOf(services).insert(template, { companyId: '' })
  },
}

export const companyMigrations = {
  'company templates'(services: Services, companyId: string) {
    const templates = templatesOf(services)
    // Companies of the first version have them.
    if (!templates.count({ companyId }))
      for (const template of companyTemplates) templates.insert(template, { companyId })
  },
}

const templatesQuery = listQuery({
  templateName: z.string().optional(),
  businessType: z.coerce.number().default(0),
})

export function routes(services: Services) {
  const templates = templatesOf(services)

  const find = (c: Context<RouteEnv>, companyId: string) => {
    const { templateName, businessType, ...page } = query(c, templatesQuery)
    return templates.page(page, {
      companyId,
      where: { name: { contains: templateName }, businessType },
    })
  }
  const information = ({ content }: Template) => JSON.stringify({ content })

  return new Hono<RouteEnv>()
    .get('/template/v1/pageTemplateConfig', c => {
      const { list, total } = find(c, c.get('user').companyId)
      return ok(c, {
        list: list.map((template): CompanyTemplate => ({
          id: template.id,
          name: template.name,
          classify: template.classify ?? 1,
          information: information(template),
        })),
        total,
      })
    })
    .get('/templateConfig/community/templateCommunityQueryList', c => {
      const { list, total } = find(c, '')
      return ok(c, {
        list: list.map((template): CommunityTemplate => ({
          templateCommunityId: template.id,
          templateName: template.name,
          industryName: template.industryName ?? '',
          information: information(template),
        })),
        total,
      })
    })
}
