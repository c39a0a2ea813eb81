import { createPinia, type Store } from 'pinia'

const stores = new Set<Store>()

export const pinia = createPinia().use(({ store }) => {
  stores.add(store)
})

export const resetStores = () => stores.forEach(store => store.$reset())
