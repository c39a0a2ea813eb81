import type { Conversation } from '@/api/records/conversations'

/** The newest notice of a work order or an approval. When another one comes, the counts have changed. */
export function latestTask(conversations: Conversation[]) {
  const tasks = conversations.flatMap(({ lastMessage }) => {
    const payload = lastMessage?.payload
    const isTask = payload && 'description' in payload && /^(workOrder|approval)/.test(payload.description)
    return isTask ? lastMessage! : []
  })
  return tasks.sort((a, b) => b.lastTime - a.lastTime).at(0)?.ID
}
