import { effectScope, watch } from 'vue'
import { changeVoiceToText } from '@/api/report'
import { $t } from '@/app/notices'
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
      failed => failed && $t('该音频暂不支持播放'),
    )
    return made
  })!)

/** Writes what was said under the message. */
export async function handleTextAudio({ ID, payload }: ChatMessage<'TIMSoundElem'>) {
  const store = useChatStore()
  store.setVoiceText(ID, store.voiceTexts[ID] ?? '')
  const answer = await changeVoiceToText({ fileUrl: payload.remoteAudioUrl })
  store.setVoiceText(ID, spokenText(answer?.data) || '语音识别失败')
}

function spokenText(data = '') {
  try {
    return (JSON.parse(data) as { data?: { text?: string } } | null)?.data?.text
  } catch {
    return undefined
  }
}
