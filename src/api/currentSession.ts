import { ref } from 'vue'
import { localGet } from '@/platform/storage'
import type { SessionRecord } from './records/session'

/**
 * The session of this window. Pages read and change it through `useSignedIn`; requests and the page stack, which
 * lie below the stores, look here.
 */
export const sessionToken = ref(localGet<string>('token') ?? '')
export const sessionRecord = ref(localGet<SessionRecord>('base') ?? null)
