import type { CirclePost } from '@/api/records/circle'
import { showOverlay } from '@/app/navigation/overlay'
import IntentSheet from './IntentSheet.vue'

/** Lets the user send a private message to the author of a post. */
export const openIntentSheet = ({ repositoryId }: CirclePost) =>
  void showOverlay(IntentSheet, { postId: repositoryId })
