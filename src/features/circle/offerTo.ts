import type { CirclePost } from '@/api/records/circle'
import { showOverlay } from '@/app/navigation/overlay'
import IntentSheet from './IntentSheet.vue'

/** Lets the user write to the author of a post, who alone reads it. */
export const offerTo = ({ repositoryId }: CirclePost) =>
  void showOverlay(IntentSheet, { postId: repositoryId })
