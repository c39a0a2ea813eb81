import { ref } from 'vue'
import { localGet } from '@/platform/storage'
import type { SessionRecord } from './records/session'

/** Not in a store, since the stores import modules that need the session. */
export const sessionToken = ref(localGet<string>('token') ?? '')
export const sessionRecord = ref(localGet<SessionRecord>('base') ?? null)
