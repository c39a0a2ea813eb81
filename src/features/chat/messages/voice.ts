import { effectScope, watch } from 'vue'
import { changeVoiceToText } from '@/api/report'
import { toast } from '@/app/toasts'
import type { ChatMessage } from '@/chat/client/types'
import { usePlayer } from '@/platform/player'
import { useChatStore } from '@/stores/chat'

let player: ReturnType<typeof usePlayer> | undefined

/** One player for all voice messages. It continues when its message scrolls out of view. */
export const useVoicePlayer = () =>
  (player ??= effectScope(true).run(() => {
    const newPlayer = usePlayer()
    watch(
      () => newPlayer.state.failed,
      failed => failed && toast('该音频暂不支持播放'),
    )
    return newPlayer
  })!)

/** Transcribes a voice message and shows the text below it. */
export async function showVoiceText({ ID, payload }: ChatMessage<'TIMSoundElem'>) {
  const store = useChatStore()
  store.setVoiceText(ID, store.voiceTexts[ID] ?? '')
  store.setVoiceText(ID, (await loadVoiceText({ payload })) || '语音识别失败')
}

/** Transcribes a voice message. Empty if that fails. */
export async function loadVoiceText({ payload }: Pick<ChatMessage<'TIMSoundElem'>, 'payload'>) {
  const answer = await changeVoiceToText({ fileUrl: payload.remoteAudioUrl })
  try {
    return (JSON.parse(answer?.data ?? '') as { data?: { text?: string } } | null)?.data?.text ?? ''
  } catch {
    return ''
  }
}
