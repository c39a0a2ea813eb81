import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { driveOf } from '../cloud-files/drive'
import { Transfers } from '../cloud-files/transfers'
import { openServices } from '../services'
import { Records } from '../storage/records'
import { openCompany } from '../testing'

/** A company whose people store files. Chen and Zhao are in the same department, Lin isn't. */
async function openDrive() {
  let time = Date.now()
  const company = await openCompany({ now: () => time++ })
  const userOf = (userName: string) => {
    const user = company.as(userName)
    const list = async (query: object) =>
      (await user.get(`/system/list/list?${new URLSearchParams({ ...query })}`)).rows
    const addFolder = async (fileShowName: string, place: object = {}) =>
      (await user.post('/system/list/addDir', { fileShowName, listType: 1, ...place })).data.pkid as string
    const names = async (query: object) => (await list(query)).map(({ fileShowName }) => fileShowName)
    const upload = async (name: string, place: Record<string, string> = {}) =>
      (
        await user.upload('/system/list', new File([name], name), {
          fileShowName: name,
          listType: '1',
          ...place,
        })
      ).data
    return { ...user, list, names, addFolder, upload }
  }
  return { ...company, userOf, later: (days: number) => (time += days * 24 * 3600_000) }
}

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

it('shows a file only to people who have received it, and opens each link only once', async () => {
  const { as, app, services } = await openCompany()
  const { data } = await as('chenyn').post('/system/list/addFile', file)
  // A retry after a lost response.
  expect((await as('chenyn').post('/system/list/addFile', file)).data.pkid).toBe(data.pkid)
  const view = (who: string) =>
    as(who).get(`/system/list/editFile?fileType=docx&fileid=${data.pkid}&fileAuth=0`)
  const rightOf = async (who: string) => (await as(who).get(`/oss/auth/getAuth?pkid=${data.pkid}`)).data
  const rights = () => Promise.all(['chenyn', 'linxm', 'songjn', 'zhaozx'].map(rightOf))
  expect(await rights()).toEqual([0, 5, 5, 5])

  const [from, to] = ['chenyn', 'linxm'].map(name => services.people.byUserName(name).userId)
  services.chat.notify({ from, to, description: 'yunPan', data })
  const item = { content: '看方案', source: 4, accessory: [{ name: '方案.docx', url: file.filePath }] }
  await as('songjn').post('/marked/key/v1/add', item)
  expect(await rights()).toEqual([0, 0, 0, 5])

  const { data: address } = await view('linxm')
  const page = await (await app.request(address)).text()
  expect(page).toContain('href="/files/abc.docx"')
  expect(page).toContain('方案&lt;b&gt;.docx')
  expect(await (await app.request(address)).text()).toContain('页面已失效')

  expect(await view('zhaozx')).toMatchObject({ code: 1001 })
  expect((await as('linxm').get('/system/list/list?listType=1&parentPkid=0')).rows).toEqual([])
  expect((await as('chenyn').get('/system/list/list?listType=1&parentPkid=0')).rows).toHaveLength(1)
})

it('starts with a full disk, and removes unfinished uploads when it has space again', () => {
  vi.useFakeTimers()
  const services = openServices({ isInMemory: true })
  const { userId: ownerId, companyId } = services.people.byUserName('chenyn')
  const records = new Records<{ status: number }>(services.db, 'cloud-transfer', {
    fields: ['status'],
    orders: [['createId', { status: 'asc' }]],
  })
  records.insert({ status: 1 }, { companyId, ownerId })
  services.db.exec('pragma query_only = on')
  new Transfers(services)
  services.db.exec('pragma query_only = off')
  vi.advanceTimersByTime(60_000)
  expect(records.count()).toBe(0)
  vi.useRealTimers()
})

it('lists files without folders for users who choose an attachment', async () => {
  const { userOf } = await openDrive()
  const chen = userOf('chenyn')
  await chen.upload('方案.pdf')
  await chen.addFolder('展台资料')
  const top = { listType: 1, parentPkid: 0, pageSize: 1 }
  expect(await chen.names(top)).toEqual(['展台资料'])
  expect(await chen.names({ ...top, onlyFiles: true })).toEqual(['方案.pdf'])
})

it('keeps one folder when its edited name is resubmitted', async () => {
  const { userOf } = await openDrive()
  const chen = userOf('chenyn')
  const folder = { listType: 1, parentPkid: 0 }
  const form = chen.lossyForm()
  for (const fileShowName of ['展', '展会'])
    await form.post('/system/list/addDir', { ...folder, fileShowName })
  expect(await chen.names(folder)).toEqual(['展会'])
})

it('refuses files that this server has not stored', async () => {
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

it('has one folder for each chat, which all members share', async () => {
  const { as, services } = await openCompany()
  const [chen, lin, song, zhao] = ['chenyn', 'linxm', 'songjn', 'zhaozx'].map(as)
  const codeOf = (name: string) => services.people.byUserName(name).userCode
  const { data: document } = await chen.post('/system/list/addFile', file)
  const find = (who: typeof chen, other: string) =>
    who.get(`/system/list/queryCooperateList?cooperateType=1&userCode=${codeOf(other)}`)
  const make = (who: typeof chen, other: string) =>
    who.post('/system/list/addDir', { cooperateType: 1, cooperateAuther: codeOf(other), listType: 4 })
  const list = async (who: typeof chen, parentPkid = '0') =>
    (await who.get(`/system/list/list?listType=4&parentPkid=${parentPkid}`)).rows

  // A chat between people of two companies has a folder, too.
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
  // Copying needs both the permission for the file and the membership in the group.
  expect((await copy(song, copied.data.pkid)).code).not.toBe(1000)
  expect(await copy(zhao, document.pkid)).toMatchObject({ code: 1001 })
})

it('moves, deletes and restores a folder with its content', async () => {
  const { userOf } = await openDrive()
  const [chen, zhao, lin] = ['chenyn', 'zhaozx', 'linxm'].map(userOf)
  const outer = await chen.addFolder('外层')
  const inner = await chen.addFolder('内层', { parentPkid: outer })
  const { pkid } = await chen.upload('方案.docx', { parentPkid: inner })
  expect(await chen.names({ listType: 1, parentPkid: 0 })).toEqual(['外层'])
  expect(await zhao.get(`/system/list/list?listType=1&parentPkid=${inner}`)).toMatchObject({ code: 1001 })

  expect((await chen.post('/system/list/moveFile', { pkid: outer, listType: 3, parentPkid: 0 })).code).toBe(
    1000,
  )
  expect(await chen.names({ listType: 1, parentPkid: 0 })).toEqual([])
  expect(await zhao.list({ listType: 3, parentPkid: inner })).toMatchObject([{ pkid, listType: 3 }])
  expect(await lin.names({ listType: 3, parentPkid: 0 })).toEqual([])
  const rightOf = async (user: typeof chen) => (await user.get(`/oss/auth/getAuth?pkid=${pkid}`)).data
  expect(await Promise.all([zhao, lin].map(rightOf))).toEqual([0, 5])

  await zhao.post(`/system/list/recover/${pkid}`)
  await zhao.post(`/system/list/recover/${outer}`)
  // Another user has deleted the folder at the same time.
  expect((await chen.post(`/system/list/recover/${outer}`)).code).toBe(1000)
  expect(await chen.names({ fileShowName: '层', auther: 'chenyn' })).toEqual([])
  expect(await chen.names({ status: 0 })).toEqual(['外层', '方案.docx'])
  expect(await lin.names({ status: 0 })).toEqual([])

  // The folder is still in the bin, so the file is restored at the top level.
  await chen.put('/system/list', { pkid, status: 1 })
  await chen.put('/system/list', { pkid: outer, status: 1 })
  expect(await zhao.names({ listType: 3, parentPkid: 0 })).toEqual(['外层', '方案.docx'])
  expect(await zhao.names({ listType: 3, parentPkid: outer })).toEqual(['内层'])
  const found = await chen.list({ fileShowName: '层', auther: 'chenyn' })
  expect(found).toMatchObject([
    { fileShowName: '内层', where: '部门文件 / 外层' },
    { fileShowName: '外层', where: '部门文件' },
  ])
})

it('copies a folder as it is at that moment, even if the original or the copy changes meanwhile', async () => {
  const { userOf, later, services } = await openDrive()
  const { jobQueue, chat, filesFolder, people } = services
  const drive = driveOf(services)
  const chen = userOf('chenyn')
  const outer = await chen.addFolder('外层')
  const inner = await chen.addFolder('内层', { parentPkid: outer })
  for (let count = 0; count < 30; count++) await chen.upload(`${count}.txt`, { parentPkid: inner })
  const below = (place: string): unknown[] =>
    drive.entries.list({ where: { place } }).map(entry => [entry.fileShowName, ...below(entry.id)])
  const before = below(outer)

  const folder = { ...file, filePath: `/folders/${outer}`, fileType: 'list' }
  const intoItself = { ...folder, parentPkid: inner, message: 'message-0' }
  const { data: copy } = await chen.post('/system/list/addFile', intoItself)
  expect(below(copy.pkid)).toEqual(before)
  // A retry after the phone was restarted.
  expect((await chen.post('/system/list/addFile', intoItself)).data.pkid).toBe(copy.pkid)

  const user = people.byUserName('chenyn')
  const { userCode: to } = people.byUserName('linxm')
  const { id: place } = drive.findOrCreateChatFolder(user, 1, to)
  const copyFor = (message: string) => drive.copy(outer, place, user, { message, isApart: true }).id
  const counts = () => [drive.entries.count(), readdirSync(filesFolder).length]
  const counted = counts()
  const message = { ID: 'message-1', from: user.userCode, to, conversationType: 'C2C' } as const
  chat.threads.append({ ...message, type: 'TIMTextElem', payload: { text: '' } })
  copyFor(message.ID)
  chat.threads.recall(user.userCode, message.ID)
  await jobQueue.settle()
  expect(counts()).toEqual(counted)

  await chen.post(`/system/list/recover/${copy.pkid},${outer}`)
  later(30)
  const last = copyFor('message-2')
  drive.addFolder('新', inner, user)
  await jobQueue.settle()
  expect(drive.entries.get(outer)).toBeUndefined()
  expect(below(last)).toEqual(before)
})

it('empties the bin after 30 days, but keeps the content of files that a record still contains', async () => {
  const { userOf, later, services } = await openDrive()
  const [chen, lin] = ['chenyn', 'linxm'].map(userOf)
  const [shown, unused] = [await chen.upload('合同.pdf'), await chen.upload('草稿.pdf')]
  const accessory = [{ name: '合同.pdf', url: shown.filePath, pkid: shown.pkid }]
  await lin.post('/marked/key/v1/add', { content: '看合同', source: 4, accessory })
  await chen.post(`/system/list/recover/${shown.pkid},${unused.pkid}`)
  const isStored = ({ filePath }: typeof shown) => existsSync(join(services.filesFolder, basename(filePath)))

  later(29)
  expect(await chen.names({ status: 0 })).toHaveLength(2)
  later(1)
  expect(await chen.names({ status: 0 })).toEqual([])
  expect([shown, unused].map(isStored)).toEqual([true, false])
  expect((await userOf('linxm').get(`/oss/auth/getAuth?pkid=${shown.pkid}`)).data).toBe(0)
  expect((await chen.get(`/oss/auth/getAuth?pkid=${unused.pkid}`)).data).toBe(null)
})

it('refuses changes that the drive does not allow, and then changes nothing', async () => {
  const { userOf } = await openDrive()
  const [chen, zhao] = ['chenyn', 'zhaozx'].map(userOf)
  const outer = await chen.addFolder('外层')
  const inner = await chen.addFolder('内层', { parentPkid: outer })
  const ofDepartment = await zhao.addFolder('部门资料', { listType: 3 })
  const [shared] = await chen.list({ listType: 2, parentPkid: 0 })
  const toHai = { cooperateType: 1, cooperateAuther: '', listType: 4 }
  const { userCode } = (await chen.get('/getInfo')).data.user
  const { pkid: ofChat } = (await chen.post('/system/list/addDir', { ...toHai, cooperateAuther: userCode }))
    .data
  const move = (pkid: string, listType: number, parentPkid: string | number = 0) =>
    chen.post('/system/list/moveFile', { pkid, listType, parentPkid })

  const refusals = [
    [await move(outer, 1, inner), '不能移动到自身或其子文件夹'],
    [await move(`${inner},${outer}`, 1, outer), '不能移动到自身或其子文件夹'],
    [await move(outer, 4), '请选择会话文件夹'],
    [await move(outer, 2), '共享文件只能查看和下载'],
    [await move(ofDepartment, 1), '只能修改我的文件'],
    [await chen.post('/system/list/addDir', { fileShowName: 'a', listType: 4 }), '请选择会话文件夹'],
    [await chen.post('/system/list/addDir', { fileShowName: ' ', listType: 1 }), '请输入内容'],
    [await chen.post('/system/list/renameFile', { pkid: outer, fileShowName: '' }), '请输入内容'],
    [await chen.post(`/system/list/recover/${outer},${ofChat}`), '会话文件夹不能删除'],
    [await chen.post(`/system/list/recover/${outer},${shared.pkid}`), '共享文件只能查看和下载'],
    [await zhao.post(`/system/list/recover/${outer}`), '该文件不存在或您无权查看'],
    [await zhao.post('/system/list/moveFile', { pkid: outer, listType: 1 }), '该文件不存在或您无权查看'],
  ] as const
  expect(refusals.map(([{ msg }]) => msg)).toEqual(refusals.map(([, msg]) => msg))
  expect(await chen.names({ listType: 1, parentPkid: 0 })).toEqual(['外层'])
  expect(await chen.names({ listType: 1, parentPkid: outer })).toEqual(['内层'])
})

it('lists shared files without an address if the user may not open them', async () => {
  const { userOf } = await openDrive()
  const [song, chen] = ['songjn', 'chenyn'].map(userOf)
  const [folder] = await chen.list({ listType: 2, parentPkid: 0 })
  const files = await chen.list({ listType: 2, parentPkid: folder.pkid })
  const rights = await Promise.all(
    files.map(async ({ pkid, fileUrl }) => [
      !!fileUrl,
      (await chen.get(`/oss/auth/getAuth?pkid=${pkid}`)).data,
    ]),
  )
  expect(rights).toEqual([
    [false, 5],
    [false, -1],
    [true, 0],
    [true, 0],
  ])
  // People of other companies can't open the file.
  expect((await song.get(`/oss/auth/getAuth?pkid=${files[3].pkid}`)).data).toBe(5)
})

it('shows the progress of an upload until it is complete or has failed', async () => {
  const { app, as } = await openCompany()
  const { token, get } = as('chenyn')
  const running = async () => (await get('/oss/transfer/list')).rows
  const ended = async () => (await get('/oss/transfer/list?transferType=1&pageNum=1&pageSize=15')).rows

  function begin() {
    const stream = new TransformStream<Uint8Array, Uint8Array>()
    const writer = stream.writable.getWriter()
    const answer = app.request('/api/system/list', {
      method: 'POST',
      headers: {
        Authorization: token,
        'Content-Type': 'multipart/form-data; boundary=b',
        'Content-Length': '2000',
      },
      body: stream.readable,
      duplex: 'half',
    } as RequestInit)
    const write = (text: string) => writer.write(new TextEncoder().encode(text))
    const head = '--b\r\nContent-Disposition: form-data; name="file"; filename="a.zip"\r\n\r\n'
    return { answer, writer, write, start: () => write(head + '0'.repeat(1000)) }
  }

  const whole = begin()
  await whole.start()
  await expect.poll(running).toMatchObject([{ fileName: 'a.zip', status: 1, uploadPercent: 50 }])
  await whole.write('\r\n--b--\r\n')
  await whole.writer.close()
  expect(await (await whole.answer).json()).toMatchObject({ data: { fileShowName: 'a.zip', fileSize: 1000 } })
  expect(await running()).toEqual([])
  expect(await ended()).toMatchObject([{ status: 2, uploadPercent: 100, fileSize: 1000, fileType: 'zip' }])

  const broken = begin()
  await broken.start()
  await expect.poll(running).toHaveLength(1)
  await broken.writer.abort(new Error('The line is gone'))
  expect(await (await broken.answer).json()).toMatchObject({ code: 1001 })
  expect(await running()).toEqual([])
  expect(await ended()).toHaveLength(1)
})

it('removes a document from the folder of a chat, and from its bin, when its message is recalled', async () => {
  const { as, services } = await openCompany()
  const { chat, people } = services
  const [from, to] = ['chenyn', 'linxm'].map(name => people.byUserName(name).userCode)
  const [chen, lin] = ['chenyn', 'linxm'].map(as)
  const place = { listType: 4, cooperateType: 1, cooperateAuther: to, parentPkid: '' }
  const { data: filePath } = await chen.upload('/storage/v1/uploadAvatar', new File(['内容'], '方案.txt'))
  const send = (ID: string) =>
    chat.threads.append({
      ID,
      from,
      to,
      conversationType: 'C2C',
      type: 'TIMCustomElem',
      payload: { description: 'yunPan', extension: '', data: JSON.stringify({ filePath }) },
    })
  const register = (message: string) =>
    chen.post('/system/list/addFile', { ...file, ...place, filePath, message })
  const names = async () => {
    const { data: folder } = await lin.get(`/system/list/queryCooperateList?cooperateType=1&userCode=${from}`)
    return (await lin.get(`/system/list/list?listType=4&parentPkid=${folder}`)).rows.length
  }

  send('message-1')
  const { data: listed } = await register('message-1')
  send('message-2')
  chat.threads.recall(from, 'message-1')
  expect(await names()).toBe(1)
  await lin.post(`/system/list/recover/${listed.pkid}`)
  chat.threads.recall(from, 'message-2')
  expect((await lin.get('/system/list/list?status=0')).rows).toEqual([])
  expect(existsSync(join(services.filesFolder, basename(filePath)))).toBe(false)
  // The phone adds the file only after the recall.
  expect((await register('message-2')).msg).toBe('消息已撤回')
  expect(await names()).toBe(0)
})

it('removes shared sample files from all companies but the sample company, and keeps their own files', async () => {
  const { services, userOf } = await openDrive()
  const [drive, song, lin] = [driveOf(services), userOf('songjn'), userOf('linxm')]
  const samples = await lin.names({ listType: 2 })
  expect(await song.names({ listType: 2 })).toEqual([])

  // Earlier versions added the sample files to every company.
  const { userId, companyId } = services.people.byUserName('songjn')
  const share = (fileShowName: string, fileType: string, place: string, by = '') => {
    const filePath = fileType === 'list' ? '' : `/files/${fileShowName}`
    if (filePath) writeFileSync(join(services.filesFolder, fileShowName), fileShowName)
    return drive.add({ fileShowName, fileType, filePath, fileSize: 1, place }, { companyId, userId: by })
  }
  const top = `2:${companyId}`
  const folders = ['空', '有'].map(name => share(name, 'list', top))
  const [unused, saved, sent] = ['1', '2', '3'].map(name => share(`${name}.txt`, 'txt', folders[0].id))
  share('4.txt', 'txt', folders[1].id)
  share('我们的.txt', 'txt', folders[1].id, userId)
  await song.post('/system/list/addFile', { ...file, fileShowName: '存.txt', filePath: saved.filePath })
  const accessory = [{ name: '3.txt', url: sent.filePath, pkid: sent.id }]
  await song.post('/marked/key/v1/add', { content: '看', source: 4, accessory })

  services.db.prepare(`delete from steps where name like 'shared files of%'`).run()
  services.migrations.run(services)
  expect(await song.names({ listType: 2 })).toEqual(['有'])
  expect(await song.names({ parentPkid: folders[1].id })).toEqual(['我们的.txt'])
  expect(await song.names({ listType: 1 })).toEqual(['存.txt'])
  expect((await song.get(`/oss/auth/getAuth?pkid=${sent.id}`)).data).toBe(0)
  const isStored = ({ filePath }: typeof sent) => existsSync(join(services.filesFolder, basename(filePath)))
  expect([unused, saved, sent].map(isStored)).toEqual([false, true, true])
  expect(await lin.names({ listType: 2 })).toEqual(samples)
})
