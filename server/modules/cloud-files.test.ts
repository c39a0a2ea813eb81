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

it('shows a file to those whom it was sent to, once per code', async () => {
  const { as, company, services } = await openCompany()
  const { data } = await as('chenyn').post('/system/list/addFile', file)
  // Asked again because the answer was lost.
  expect((await as('chenyn').post('/system/list/addFile', file)).data.pkid).toBe(data.pkid)
  const view = (who: string) =>
    as(who).get(`/system/list/editFile?fileType=docx&fileid=${data.pkid}&fileAuth=0`)
  const rightOf = async (who: string) => (await as(who).get(`/oss/auth/getAuth?pkid=${data.pkid}`)).data
  const rights = () => Promise.all(['chenyn', 'linxm', 'songjn', 'zhaozx'].map(rightOf))
  expect(await rights()).toEqual([1, 5, 5, 5])

  const [from, to] = ['chenyn', 'linxm'].map(name => services.people.called(name).userCode)
  services.chat.notify({ from, to, description: 'yunPan', data: JSON.stringify(data) })
  const item = { content: '看方案', source: 4, accessory: [{ name: '方案.docx', url: file.filePath }] }
  await as('songjn').post('/marked/key/v1/add', item)
  expect(await rights()).toEqual([1, 0, 0, 5])

  const { data: address } = await view('linxm')
  const page = await (await company.request(address)).text()
  expect(page).toContain('href="/files/abc.docx"')
  expect(page).toContain('方案&lt;b&gt;.docx')
  expect(await (await company.request(address)).text()).toContain('页面已失效')

  expect(await view('zhaozx')).toMatchObject({ code: 1001 })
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
