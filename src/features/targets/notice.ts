/** What the notice of a target says behind its title, by the notice's `type`. */
export const targetSteps: Record<number, string | undefined> = {
  1: '待你查看！',
  2: '进度已更新，待你审核！',
  3: '已驳回，请重新上传！',
}
