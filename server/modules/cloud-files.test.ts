import { expect, it } from 'vitest'
import { openCompany } from '../testing'

const file = {
  fileNickName: '方案.docx',
  fileShowName: '方案<b>.docx',
  filePath: 'files/abc.docx',
  fileUrl: 'http://localhost/files/abc.docx',
  fileType: 'docx',
  fileSize: 2048,
  listType: 1,
  parentPkid: 0,
}

it('shows a file to its company, once per code', async () => {
  const { as, company } = await openCompany()
  const { data } = await as('chenyn').post('/system/list/addFile', file)
  // Asked again because the answer was lost.
  expect((await as('chenyn').post('/system/list/addFile', file)).data.pkid).toBe(data.pkid)
  const view = (who: string) =>
    as(who).get(`/system/list/editFile?fileType=docx&fileid=${data.pkid}&fileAuth=0`)

  const { data: address } = await view('linxm')
  const page = await (await company.request(address)).text()
  expect(page).toContain('href="/files/abc.docx"')
  expect(page).toContain('方案&lt;b&gt;.docx')
  expect(await (await company.request(address)).text()).toContain('页面已失效')

  expect(await view('songjn')).toMatchObject({ code: 1001 })
  expect((await as('songjn').get(`/oss/auth/getAuth?pkid=${data.pkid}`)).data).toBeNull()
  expect((await as('linxm').get('/system/list/list?listType=1&parentPkid=0')).rows).toEqual([])
  expect((await as('chenyn').get('/system/list/list?listType=1&parentPkid=0')).rows).toHaveLength(1)
})

it('lists only what was stored here', async () => {
  const { as } = await openCompany()
  for (const filePath of [
    'javascript:alert(1)',
    'https://evil.example/x',
    '//evil.example/x',
    '../company.db',
  ])
    expect(await as('chenyn').post('/system/list/addFile', { ...file, filePath })).toMatchObject({
      code: 1001,
    })
})
