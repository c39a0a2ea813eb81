import type { CirclePost } from '@/api/records/circle'
import { deleteCircle } from '@/api/socialCircle'
import { toast } from '@/app/toasts'
import { chooseOption } from '@/components/dialogs/chooseOption'
import { isOwn } from './isOwn'

/** Opens the menu of a post. Returns whether the user has deleted it. */
export async function openPostMenu(post: CirclePost) {
  const choice = await chooseOption(isOwn(post) ? ['举报', '删除'] : ['举报'], { danger: '删除' })
  if (choice === '举报') toast('良好的平台环境靠企业家共同打造,感谢您的举报')
  if (choice !== '删除' || !(await deleteCircle(post.repositoryId))) return false
  toast('删除成功')
  return true
}
