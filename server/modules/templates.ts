import { Hono, type Context } from 'hono'
import { z } from 'zod'
import type { CommunityTemplate, CompanyTemplate } from '../../src/api/records/templates'
import { listQuery, ok, query } from '../http/responses'
import { Records } from '../storage/records'
import { communityTemplates, companyTemplates } from '../seed/templates'
import type { RouteEnv, Services } from '../services'

/** A sample text that users edit. Templates for all companies have an empty company id. */
interface Template {
  name: string
  /** Purpose of the text: 0 report, 1 onboarding, 2 job description, … */
  businessType: number
  content: string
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
    // Companies created by the first version already have templates.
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

  const findPage = (c: Context<RouteEnv>, companyId: string) => {
    const { templateName, businessType, ...page } = query(c, templatesQuery)
    return templates.page(page, {
      companyId,
      where: { name: { contains: templateName }, businessType },
    })
  }
  const information = ({ content }: Template) => JSON.stringify({ content })

  return new Hono<RouteEnv>()
    .get('/template/v1/pageTemplateConfig', c => {
      const { list, total } = findPage(c, c.get('user').companyId)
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
      const { list, total } = findPage(c, '')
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
