import { showOverlay } from '@/app/navigation/overlay'
import type { AnyArticle } from './articles'
import SharePopup from './SharePopup.vue'

export const shareArticle = (info: AnyArticle) => void showOverlay(SharePopup, { info })
