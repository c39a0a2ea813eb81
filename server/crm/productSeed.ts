import type { Services } from '../services'
import { productsOf } from './products'

interface Sample {
  name: string
  code: string
  type: string
  unit: string
  remark: string
  parameters: Record<string, string>
  /** Name, stock code, price, price before discounts, and distinguishing attributes. */
  packages: [string, string, number, number, Record<string, string[]>][]
}

const samples: Sample[] = [
  {
    name: '会议平板',
    code: 'MP',
    type: '会议设备',
    unit: '台',
    remark: '触控会议一体机，支持书写、投屏和视频会议。',
    parameters: { 分辨率: '3840 x 2160', 触控: '20 点红外触控', 质保: '3 年' },
    packages: [
      ['65 英寸标准版', 'MP-65', 4999, 5999, { 尺寸: ['65 英寸'], 安装: ['壁挂'] }],
      ['75 英寸标准版', 'MP-75', 7999, 8999, { 尺寸: ['75 英寸'], 安装: ['壁挂'] }],
      ['86 英寸移动版', 'MP-86-Y', 12999, 14999, { 尺寸: ['86 英寸'], 安装: ['移动支架'] }],
    ],
  },
  {
    name: '视频会议终端',
    code: 'VC',
    type: '会议设备',
    unit: '套',
    remark: '摄像头、麦克风和扬声器一体，接上屏幕即可开会。',
    parameters: { 视角: '120 度', 拾音距离: '6 米', 质保: '2 年' },
    packages: [
      ['小型会议室套装', 'VC-S', 2680, 2980, { 适用人数: ['2-6 人'] }],
      ['大型会议室套装', 'VC-L', 6880, 7680, { 适用人数: ['10-20 人'], 麦克风: ['2 只扩展'] }],
    ],
  },
  {
    name: '无线投屏器',
    code: 'WP',
    type: '配件',
    unit: '只',
    remark: '一键把电脑画面投到屏幕上，无需安装软件。',
    parameters: { 接口: 'USB-C', 延迟: '80 毫秒' },
    packages: [
      ['单只装', 'WP-1', 399, 499, { 接口: ['USB-C'] }],
      ['四只装', 'WP-4', 1499, 1996, { 接口: ['USB-C'] }],
    ],
  },
  {
    name: '安装与培训',
    code: 'SV',
    type: '服务',
    unit: '次',
    remark: '上门安装调试，并为使用人员培训。',
    parameters: { 时间: '工作日 9:00-18:00' },
    packages: [['单间会议室', 'SV-1', 600, 600, { 范围: ['同城'] }]],
  },
]

/** Products can't be created in the app, so each company starts with these. */
export function seedProducts(services: Services, companyId: string) {
  const { records, packages } = productsOf(services)
  for (const { name, code, type, unit, remark, parameters, packages: offers } of samples) {
    const [[, , price]] = offers
    const attributes = [...new Set(offers.flatMap(([, , , , properties]) => Object.keys(properties)))]
    const { id } = records.insert(
      {
        productName: name,
        productCode: code,
        productTypeId: type,
        productTypeName: type,
        price,
        unit,
        sku: '',
        picture: '',
        productVideo: '',
        inspectionFile: '',
        inspectionVideo: '',
        inspectionStandards: '',
        videoIntroduction: '',
        remark,
        parameterList: Object.entries(parameters).map(([name, value]) => ({
          productParamRelationshipId: name,
          name,
          value,
        })),
        attributeList: attributes.map(attribute => ({
          productAttrId: attribute,
          productAttrName: attribute,
          value: JSON.stringify(
            [...new Set(offers.flatMap(([, , , , properties]) => properties[attribute] ?? []))].map(
              value => ({
                value,
              }),
            ),
          ),
        })),
      },
      { companyId },
    )
    for (const [packageName, sku, price, packagePrice, properties] of offers)
      packages.insert(
        {
          productId: id,
          productName: name,
          packageName,
          sku,
          price,
          packagePrice,
          picture: '',
          packageRelationshipList: Object.entries(properties).map(([productAttrName, productAttrValues]) => ({
            productAttrName,
            productAttrValues,
          })),
        },
        { companyId },
      )
  }
}
