import { z } from 'zod'
import { mostFiles } from '../../src/api/records/circle'
import { listQuery } from '../http/responses'
import { id, maxTextLength, oneOf, paths } from '../http/fields'

/** What a new post is made from. `userIdList` names chat accounts: all colleagues and all friends, if need be. */
export const postForm = z.object({
  content: z
    .string()
    .max(maxTextLength)
    .refine(text => text.trim(), '文字内容不能为空'),
  accessory: paths.refine(list => list.split(',').length <= mostFiles, `最多添加${mostFiles}个图片或视频`),
  scope: oneOf(1, 2, 3, 4, 5),
  userIdList: z.array(id).max(20_000).default([]),
})
export type PostForm = z.output<typeof postForm>

export const postsQuery = listQuery({ userId: id.optional() })
/** For how many seconds more the user has read it. */
export const postQuery = z.object({ viewTime: z.coerce.number().int().min(0).max(86_400).default(0) })
