import type { CirclePost } from '@/api/records/circle'
import { looselyEqual } from '@/app/formatting/values'
import { useSignedIn } from '@/stores/signedIn'

export const isOwn = ({ sender }: CirclePost) => looselyEqual(sender, useSignedIn().user?.userId)
