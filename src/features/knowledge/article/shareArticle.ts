import { showOverlay } from '@/app/navigation/overlay'
import type { AnyArticle } from './articles'
import SharePopup from './SharePopup.vue'

/** Lets the user send an article to colleagues. */
export const shareArticle = (info: AnyArticle) => void showOverlay(SharePopup, { info })
