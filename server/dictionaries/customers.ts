import type { CustomerSource, CustomerType } from '../../src/api/records/crm'

export const customerSources: CustomerSource[] = [
  '客户介绍',
  '展会活动',
  '电话营销',
  '网络推广',
  '公司官网',
  '合作伙伴',
  '主动来访',
  '其他',
].map((source, index) => ({ id: index + 1, source }))

const subtypeNames = {
  终端客户: ['企业客户', '政府及事业单位', '学校', '个人客户'],
  渠道客户: ['代理商', '经销商', '集成商'],
  合作客户: ['供应商', '战略伙伴'],
}

/** Ids of subtypes begin with the id of their type. */
export const customerTypes: CustomerType[] = Object.entries(subtypeNames).map(([name, subtypes], index) => ({
  id: `${index + 1}`,
  name,
  childList: subtypes.map((subtype, place) => ({ id: `${index + 1}0${place + 1}`, name: subtype })),
}))

export const orderPlatforms = ['线下签约', '公司官网', '天猫', '京东', '微信小程序', '其他'].map(
  (name, index) => ({ id: index + 1, name }),
)
