import { effectScope, watch } from 'vue'
import { changeVoiceToText } from '@/api/report'
import { toast } from '@/app/toasts'
import type { ChatMessage } from '@/chat/client/types'
import { usePlayer } from '@/platform/player'
import { useChatStore } from '@/stores/chat'

let player: ReturnType<typeof usePlayer> | undefined

/** The player of all voice messages: it goes on when a message scrolls out of sight. */
export const useVoicePlayer = () =>
  (player ??= effectScope(true).run(() => {
    const made = usePlayer()
    watch(
      () => made.state.failed,
      failed => failed && toast('该音频暂不支持播放'),
    )
    return made
  })!)

/** Writes what was said under the message. */
export async function showVoiceText({ ID, payload }: ChatMessage<'TIMSoundElem'>) {
  const store = useChatStore()
  store.setVoiceText(ID, store.voiceTexts[ID] ?? '')
  store.setVoiceText(ID, (await loadVoiceText({ payload })) || '语音识别失败')
}

/** What was said; empty when that can't be told. */
export async function loadVoiceText({ payload }: Pick<ChatMessage<'TIMSoundElem'>, 'payload'>) {
  const answer = await changeVoiceToText({ fileUrl: payload.remoteAudioUrl })
  try {
    return (JSON.parse(answer?.data ?? '') as { data?: { text?: string } } | null)?.data?.text ?? ''
  } catch {
    return ''
  }
}
