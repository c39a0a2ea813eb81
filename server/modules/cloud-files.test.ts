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
  expect(await rights()).toEqual([0, 5, 5, 5])

  const [from, to] = ['chenyn', 'linxm'].map(name => services.people.called(name).userCode)
  services.chat.notify({ from, to, description: 'yunPan', data: JSON.stringify(data) })
  const item = { content: '看方案', source: 4, accessory: [{ name: '方案.docx', url: file.filePath }] }
  await as('songjn').post('/marked/key/v1/add', item)
  expect(await rights()).toEqual([0, 0, 0, 5])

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

it('gives each chat one folder for its members', async () => {
  const { as, services } = await openCompany()
  const [chen, lin, song, zhao] = ['chenyn', 'linxm', 'songjn', 'zhaozx'].map(as)
  const codeOf = (name: string) => services.people.called(name).userCode
  const { data: document } = await chen.post('/system/list/addFile', file)
  const find = (who: typeof chen, other: string) =>
    who.get(`/system/list/queryCooperateList?cooperateType=1&userCode=${codeOf(other)}`)
  const make = (who: typeof chen, other: string) =>
    who.post('/system/list/addDir', { cooperateType: 1, cooperateAuther: codeOf(other), listType: 4 })
  const list = async (who: typeof chen, parentPkid = '0') =>
    (await who.get(`/system/list/list?listType=4&parentPkid=${parentPkid}`)).rows

  // Between companies, too.
  expect((await find(chen, 'songjn')).data).toBe('')
  const { data: folder } = await make(chen, 'songjn')
  expect(folder).toMatchObject({ fileShowName: '宋佳宁', fileType: 'list', listType: 4 })
  expect((await make(song, 'chenyn')).data).toMatchObject({ pkid: folder.pkid, fileShowName: '陈一诺' })
  expect((await find(song, 'chenyn')).data).toBe(folder.pkid)

  const registered = await chen.post('/system/list/addFile', {
    ...file,
    listType: 4,
    parentPkid: '',
    cooperateType: 1,
    cooperateAuther: codeOf('songjn'),
  })
  expect(registered.data).toMatchObject({ parentPkid: folder.pkid, listType: 4 })
  expect((await list(song, folder.pkid)).map(({ pkid }) => pkid)).toEqual([registered.data.pkid])
  expect((await song.get(`/oss/auth/getAuth?pkid=${registered.data.pkid}`)).data).toBe(0)
  expect((await lin.get(`/oss/auth/getAuth?pkid=${registered.data.pkid}`)).data).toBe(5)
  expect(await lin.get(`/system/list/list?listType=4&parentPkid=${folder.pkid}`)).toMatchObject({
    code: 1001,
  })

  const groupID = 'team'
  const members = ['linxm', 'zhaozx'].map(codeOf)
  services.chat.groups.create(codeOf('chenyn'), { groupID, name: '项目组', type: 'Work', memberIDs: members })
  const copy = (who: typeof chen, pkid: string) =>
    who.get(`/system/list/copyFile?pkid=${pkid}&cooperateType=2&userCode=${groupID}&groupName=x`)
  const stored = await chen.upload('/storage/v1/uploadAvatar', new File(['内容'], '方案.txt'))
  const own = await chen.post('/system/list/addFile', { ...file, filePath: stored.data })
  const copied = await copy(chen, own.data.pkid)
  expect(copied).toMatchObject({ code: 1000, data: { fileShowName: file.fileShowName, listType: 4 } })
  expect(copied.data.filePath).not.toBe(own.data.filePath)
  expect((await list(zhao)).map(({ fileShowName }) => fileShowName)).toEqual(['项目组'])
  expect((await list(zhao, copied.data.parentPkid)).map(({ pkid }) => pkid)).toEqual([copied.data.pkid])
  // Neither the right to the original alone nor membership alone will do.
  expect((await copy(song, copied.data.pkid)).code).not.toBe(1000)
  expect(await copy(zhao, document.pkid)).toMatchObject({ code: 1001 })
})
