import { shallowRef } from 'vue'
import { chatClient } from './current'

/** What the user calls their friends, by chat account; empty until the chat service has told. */
export function useRemarks() {
  const remarks = shallowRef<ReadonlyMap<string, string>>(new Map())
  async function load() {
    const { data } = await (await chatClient()).getFriendList()
    remarks.value = new Map(data.filter(({ remark }) => remark).map(({ userID, remark }) => [userID, remark]))
  }
  load().catch(error => console.error(error))
  return remarks
}
