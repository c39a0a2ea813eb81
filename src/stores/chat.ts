import { defineStore } from 'pinia'
import type { ChatMessage, Conversation, FriendApplication, GroupMember } from '@/api/records/conversations'
import type { PushNotice } from '@/api/records/push'
import { updateBadgeNumber } from '@/platform/badge'
import { localGet } from '@/platform/storage'
import { pinia } from './pinia'

/** Entry of the menu that a long press on a conversation opens. */
export interface ConversationOption {
  name: string
  color: string
  method: 'pinConversation' | 'deleteConversation'
  style: { backgroundColor: string }
}

export interface ListedConversation extends Conversation {
  options: ConversationOption[]
}

/** Recalled texts can be edited for this long after they were first sent, in s. */
const reEditPeriod = 120

const chatStore = defineStore('chat', {
  state: () => ({
    conversationList: [] as ListedConversation[],
    /** The `conversationID` of the last opened conversation. */
    chatId: '',
    unreadMessages: 0,
    isLoggedIn: false,
    /** The chat client has loaded its data. */
    isReady: false,
    notices: [] as PushNotice[],
    /** Set when the connection to the chat has been lost for some seconds. */
    isOffline: false,
    friendApplicationList: [] as FriendApplication[],
    friendApplicationCount: 0,
    /** Until when recalled texts can be edited, by message `ID`, in s since the epoch. */
    reEditUntil: {} as Record<string, number>,
    /** Texts of voice messages, by message `ID`. Empty while the server transcribes the message. */
    voiceTexts: {} as Record<string, string>,
    /** The last opened conversation. For a group, `groupUserList` has its first members. */
    conversation: {} as Partial<Conversation>,
    groupUserList: [] as GroupMember[],
    /** The conversation on the visible page, or empty. */
    shownID: '',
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
    /** Shows the number of unread messages and friend requests on the app's icon, or none after a sign-out. */
    setBadgeNumber() {
      const unread = Number(this.unreadMessages || 0) + Number(this.friendApplicationCount || 0)
      const count = localGet('token') ? Math.max(0, unread) : 0
      void updateBadgeNumber(count)
    },
    setRevokeMessage(message: ChatMessage) {
      this.reEditUntil[message.ID] = message.time + reEditPeriod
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
