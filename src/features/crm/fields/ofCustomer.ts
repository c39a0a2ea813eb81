import { shallowRef, watch } from 'vue'
import type { ServerResponse } from '@/api/request'
import { useLatestRun } from '@/app/latestRun'

/** The records of a customer among which a field chooses. Without a customer there are none. */
export function useOfCustomer<Item>(
  customerId: () => string,
  load: (customerId: string) => Promise<ServerResponse<Item[]> | undefined>,
) {
  const list = shallowRef<Item[]>([])
  const { run } = useLatestRun(async isLatest => {
    list.value = []
    const answer = customerId() ? await load(customerId()) : undefined
    if (isLatest()) list.value = answer?.data ?? []
  })
  watch(customerId, run, { immediate: true })
  return list
}
