import { defineStore } from 'pinia'
import type { ChatMessage, Conversation, FriendApplication, GroupMember } from '@/api/records/conversations'
import type { PushNotice } from '@/api/records/push'
import { updateBadgeNumber } from '@/platform/badge'
import { localGet } from '@/platform/storage'
import { pinia } from './pinia'

/** What a long press on a conversation offers; `method` names the list's operation. */
export interface ConversationSwipeOption {
  name: string
  color: string
  method: 'pinConversation' | 'deleteConversation'
  style: { backgroundColor: string }
}

export interface ListedConversation extends Conversation {
  options: ConversationSwipeOption[]
}

/** A recalled text can be written anew until so many seconds after it was sent. */
const reEditTime = 120

const chatStore = defineStore('chat', {
  state: () => ({
    conversationList: [] as ListedConversation[],
    /** The open conversation: "C2C" and the user's chat account, or "GROUP" and the group's id. */
    chatId: '',
    unreadMessages: 0,
    /** The chat service has accepted the login. */
    isLoggedIn: false,
    /** The chat client has its data and can be asked. */
    isReady: false,
    /** Notices that show one after the other. */
    notices: [] as PushNotice[],
    /** The chat has been without a connection for a moment. */
    isOffline: false,
    friendApplicationList: [] as FriendApplication[],
    friendApplicationCount: 0,
    /** Until when (seconds since the epoch) each recalled text can be written anew. */
    reEditUntil: {} as Record<string, number>,
    /** What was recognised in voice messages, by their `ID`; empty while it is on its way. */
    voiceTexts: {} as Record<string, string>,
    /** The open conversation and, of a group, its first members. */
    conversation: {} as Partial<Conversation>,
    groupUserList: [] as GroupMember[],
    /** The conversation that is on the screen now. */
    shownID: '',
    /** The list of conversations is on the screen now. */
    listShown: false,
  }),
  actions: {
    removeNotice({ messageID }: { messageID: string }) {
      this.notices = this.notices.filter(notice => notice.messageID !== messageID)
    },
    setList(list?: ListedConversation[] | null) {
      this.conversationList = list || []
    },
    setShownID(id: string) {
      this.shownID = id
    },
    setListShown(shown: boolean) {
      this.listShown = shown
    },
    setOffline(offline: boolean) {
      this.isOffline = offline
    },
    setUnreadMessages(count: number) {
      this.unreadMessages = count
    },
    setChatId(id: string) {
      this.chatId = id
    },
    setFriendApplicationList(list: FriendApplication[]) {
      this.friendApplicationList = list
    },
    setFriendApplicationCount(count: number) {
      this.friendApplicationCount = count
    },
    /** The number on the app's icon: what waits to be read, while someone is signed in. */
    setBadgeNumber() {
      const waiting = Number(this.unreadMessages || 0) + Number(this.friendApplicationCount || 0)
      const count = localGet('token') ? Math.max(0, waiting) : 0
      void updateBadgeNumber(count)
    },
    setRevokeMessage(message: ChatMessage) {
      this.reEditUntil[message.ID] = message.time + reEditTime
    },
    setVoiceText(ID: string, text: string) {
      this.voiceTexts[ID] = text
    },
    setConversation(conversation: Partial<Conversation>) {
      this.conversation = conversation
    },
    setGroupUserList(list: GroupMember[]) {
      this.groupUserList = list
    },
  },
})

export const useChatStore = () => chatStore(pinia)
