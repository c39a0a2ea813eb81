import type { ChatExtension } from '../extensions'

/** Rewards and punishments. */
export const chat: ChatExtension = {
  cards: {
    rulesAndregulations: { label: '[奖惩提报]', isReduced: true },
    rewards_punishment_remind: { label: '[系统自动提醒]', isReduced: true },
  },
}
