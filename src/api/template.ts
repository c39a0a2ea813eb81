import type { Page } from './records/common'
import type { CommunityTemplate, CompanyTemplate } from './records/templates'
import { get } from './request'

export const getTemplateListApi = (query: object) =>
  get<Page<CompanyTemplate>>('/template/v1/pageTemplateConfig', query)
/** Templates that all companies share. */
export const getCommunityTemplateListApi = (query: object) =>
  get<Page<CommunityTemplate>>('/templateConfig/community/templateCommunityQueryList', query)
