import { createPinia, type Store } from 'pinia'

const stores = new Set<Store>()

export const pinia = createPinia().use(({ store }) => {
  stores.add(store)
})

/** Brings every store back to its start. */
export const resetStores = () => stores.forEach(store => store.$reset())
