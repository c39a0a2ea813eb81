import type { Entry } from '../cloud-files/drive'
import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ receiver, sender }, recordOf) => {
  const inPlace = (wanted?: string) =>
    recordOf<Entry>('cloud-file', ({ place, mark }) => place === wanted && !mark)?.id ?? 'missing'
  const sharedFolder = inPlace(`2:${receiver.companyId}`)
  const file = { fileId: 'missing', fileSize: 240_000 }
  const shared = {
    title: `${sender.nickName}分享了文件`,
    showArray: [
      { showTitle: '名称', showText: '演示数据' },
      { showTitle: '权限', showText: '可查看' },
    ],
    toName: '查看文件',
    fileId: sharedFolder,
  }
  const edited = { title: '邀请你一起编辑', fileName: '2.2 版本排期.xlsx', remark: '填一下自己的部分' }
  return {
    yunPan: [
      { ...file, fileName: '头像.png', filePath: '/oss/icon/avatar_21.png', fileType: 'png' },
      { ...file, fileName: '演示录像.mp4', filePath: '/files/missing.mp4', fileType: 'mp4' },
      { ...file, fileName: '排期.xlsx', filePath: '/files/missing.xlsx', fileType: 'xlsx' },
      {
        ...file,
        fileName: '压测报告.pdf',
        filePath: '/files/missing.pdf',
        fileType: 'pdf',
        fileSize: 60_000_000,
      },
      { ...file, fileName: '安装包.zip', filePath: '/files/missing.zip', fileType: 'zip' },
      {
        ...file,
        fileName: '晨光科技二零二五年第一季度产品路线图与各组资源安排汇总.docx',
        filePath: '',
        fileType: 'docx',
      },
      { ...file, fileName: '演示资料', filePath: '/', fileType: 'list' },
    ],
    public: [
      { ...shared, fileType: 'list' },
      { ...shared, fileType: 'docx' },
    ],
    onlineEditFile: [
      {
        ...edited,
        tipsUser: sender.nickName,
        data: { editFile: { pkid: inPlace(sharedFolder), type: 'xlsx' } },
      },
    ],
    newTipOnlineEditFile: [{ ...edited, tipsUser: sender.nickName }, edited],
  }
}
