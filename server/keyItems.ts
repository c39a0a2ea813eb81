import type { KeyItem } from '../src/api/records/keyItems'
import type { SessionUser } from '../src/api/records/session'
import { Records, type Stored } from './storage/records'
import { defineDomain } from './services'

export type StoredKeyItem = Omit<KeyItem, 'id' | 'sourceName' | 'createTime'>

const isOwn = ({ createId }: Stored<StoredKeyItem>, { userId }: SessionUser) => createId === userId

/** Items that users have marked as important for themselves. `businessId` is the marked record's id, or null. */
export const keyItemsOf = defineDomain(({ db, access, search }) => {
  const records = new Records<StoredKeyItem>(db, 'key-item', {
    fields: ['businessId', 'content', 'label', 'source', 'status', 'isTop'],
    orders: [['createId', { isTop: 'desc' }]],
    shortenedFields: ['description'],
    omittedFields: ['accessory'],
    searchTexts: ({ content, description }) => [content, description ?? ''],
  })
  access.add('keyItem', { find: id => records.get(id), read: isOwn, change: isOwn })
  search.add('重点', { records, readable: ({ userId }) => ({ ownerId: userId }) })
  return records
})
