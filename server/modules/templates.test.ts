import { expect, it } from 'vitest'
import { openCompany } from '../testing'

it('finds text templates of the company and of all companies by purpose and name', async () => {
  const chen = (await openCompany()).as('chenyn')
  const own = await chen.get('/template/v1/pageTemplateConfig?businessType=0&templateName=周&pageNum=1')
  expect(own.data).toMatchObject({ total: 1, list: [{ name: '周工作汇报', classify: 1 }] })
  expect(JSON.parse(own.data.list[0].information).content).toContain('本周完成')

  const shared = await chen.get('/templateConfig/community/templateCommunityQueryList?businessType=6')
  expect(shared.data.list).toMatchObject([{ templateName: '设备报修工单', industryName: '制造业' }])
})
