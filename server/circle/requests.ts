import { z } from 'zod'
import { maxPostFiles } from '../../src/api/records/circle'
import { listQuery } from '../http/responses'
import { id, maxTextLength, oneOf, paths } from '../http/fields'

/** `userIdList` contains `userCode`s, not `userId`s. */
export const postForm = z.object({
  content: z
    .string()
    .max(maxTextLength)
    .refine(text => text.trim(), '文字内容不能为空'),
  accessory: paths.refine(
    list => list.split(',').length <= maxPostFiles,
    `最多添加${maxPostFiles}个图片或视频`,
  ),
  scope: oneOf(1, 2, 3, 4, 5),
  userIdList: z.array(id).max(20_000).default([]),
})
export type PostForm = z.output<typeof postForm>

export const postsQuery = listQuery({ userId: id.optional() })
/** `viewTime` is the reading time in seconds since the last request. */
export const postQuery = z.object({ viewTime: z.coerce.number().int().min(0).max(86_400).default(0) })
