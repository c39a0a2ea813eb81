import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { sampleCompany } from '../people'
import type { Services } from '../services'
import { driveOf, type Entry } from './drive'
import { toPlace } from './places'

const guide = `欢迎加入！

第一天：到人事行政部领取工牌和电脑，设置好邮箱和聊天账号。
第一周：认识所在部门的同事，和直属上级确认试用期目标。
第一个月：完成信息安全和业务流程两门必修课。

请假：在“消息”页上方打开“工作流”，点右下角的“+”，选择“年假申请”或“事假申请”，填好后提交。结果会在聊天里告诉您。

有问题随时找人事行政部的同事。
`
const rooms = `会议室,楼层,可容纳人数,设备
长江厅,3 楼,20,投影、视频会议
黄河厅,3 楼,12,投影
洞庭,5 楼,6,电视
太湖,5 楼,4,白板
`

/** Creates shared files of the sample company: a folder with two files to read, and two that can't be opened. */
export function seedSharedFiles(services: Services, companyId: string) {
  const { people, filesFolder } = services
  if (!people.hasSamplePeople(companyId)) return
  const drive = driveOf(services)
  const add = (entry: Pick<Entry, 'fileShowName' | 'fileType' | 'place'> & Partial<Entry>) =>
    drive.add({ filePath: '', fileSize: 0, ...entry }, { companyId, userId: '' })

  const folder = add({
    fileShowName: '入职资料',
    fileType: 'list',
    place: toPlace({ listType: 2, areaOwnerId: companyId }),
  })
  for (const [fileShowName, text] of [
    ['会议室一览.csv', rooms],
    ['新员工指南.txt', guide],
  ]) {
    const fileType = fileShowName.slice(-3)
    const stored = `${randomBytes(16).toString('hex')}.${fileType}`
    const content = Buffer.from(`\uFEFF${text}`)
    writeFileSync(join(filesFolder, stored), content)
    const filePath = `/files/${stored}`
    add({ fileShowName, fileType, filePath, fileSize: content.length, place: folder.id })
  }
  add({ fileShowName: '薪酬制度.xlsx', fileType: 'xlsx', fileSize: 36_000, mark: -1, place: folder.id })
  add({ fileShowName: '董事会纪要.docx', fileType: 'docx', fileSize: 58_000, mark: 5, place: folder.id })
}

/**
 * Removes sample files that earlier versions created outside the sample company. Folders to which people have added
 * files stay.
 */
export function removeSharedFiles(services: Services) {
  const { people, jobQueue } = services
  const { entries } = driveOf(services)
  const others = people.companies.ids({ where: { companyCode: { not: sampleCompany } } })
  const samples = others.flatMap(companyId => entries.ids({ companyId, ownerId: '' }))
  const isInUse = (place: string) => entries.count({ where: { place, createId: { not: '' } } }) > 0
  jobQueue.enqueueAll(
    'drive removal',
    samples.filter(id => !isInUse(id)),
  )
}
