import { showOver } from '@/app/overlay'
import type { AnyArticle } from './articles'
import ViewUserList from './ViewUserList.vue'

/** Shows who likes (1), keeps (2) or has read (3) an article. */
export const showViewers = (type: 1 | 2 | 3, info: AnyArticle) => void showOver(ViewUserList, { type, info })
