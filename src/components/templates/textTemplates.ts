import type { CommunityTemplate, CompanyTemplate } from '@/api/records/templates'
import { jsonField, labelOf } from '@/app/formatting/values'

export const tabList = ['模板列表', '社区模板']

export const businessTypeList = [
  '成果汇报',
  '入职须知',
  '岗位介绍',
  '职业发展规划',
  '薪酬计划',
  '学习计划',
  '工单',
].map((label, value) => ({ label, value: String(value) }))

const fitScopeList = ['公司', '部门', '人员', '岗位', '私有'].map((name, index) => ({
  name,
  value: index + 1,
}))

/** Text template of the company or the community, as shown in the list. */
export interface ListedTemplate {
  id: string
  name: string
  note: string
  information: string
}

export function listedTemplate(template: CompanyTemplate | CommunityTemplate): ListedTemplate {
  const { information } = template
  if ('templateCommunityId' in template) {
    const { templateCommunityId: id, templateName: name, industryName } = template
    return { id, name, note: `所属行业：${industryName ?? ''}`, information }
  }
  const scope = labelOf(fitScopeList, template.classify, { status: 'value', label: 'name' })
  return { id: template.id, name: template.name, note: `适用类型：${scope}`, information }
}

/** Returns the HTML of a template, or `undefined` if it is invalid. */
export function templateContent({ information }: ListedTemplate) {
  const text = jsonField<{ content?: string }>(information, 'parse')
  return text ? (text.content ?? '') : undefined
}
