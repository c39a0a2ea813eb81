import type { CirclePost } from '@/api/records/circle'
import { looselyEqual } from '@/app/values'
import { useRootStore } from '@/stores/root'

export const isOwn = ({ sender }: CirclePost) => looselyEqual(sender, useRootStore().user?.userId)
