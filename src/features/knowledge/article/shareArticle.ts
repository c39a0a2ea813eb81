import { showOver } from '@/app/overlay'
import type { AnyArticle } from './articles'
import Share from './Share.vue'

/** Lets the user send an article to colleagues. */
export const shareArticle = (info: AnyArticle) => void showOver(Share, { info })
