import type { KeyItem } from '../src/api/records/keyItems'
import type { SessionUser } from '../src/api/records/session'
import { Records, type Stored } from './records'
import { domain } from './services'

export type KeptKeyItem = Omit<KeyItem, 'id' | 'sourceName' | 'createTime'>

const isOwn = ({ createId }: Stored<KeptKeyItem>, { userId }: SessionUser) => createId === userId

/** What people have marked as important, each for themselves; `businessId` says of which record. */
export const keyItemsOf = domain(({ db, access, search }) => {
  const records = new Records<KeptKeyItem>(db, 'key-item', {
    fields: ['businessId', 'content', 'label', 'source', 'status', 'isTop'],
    orders: [['createId', { isTop: 'desc' }]],
    long: ['description'],
    unlisted: ['accessory'],
    texts: ({ content, description }) => [content, description ?? ''],
  })
  access.add('keyItem', { find: id => records.get(id), read: isOwn, change: isOwn })
  search.add('重点', { records, readable: ({ userId }) => ({ owner: userId }) })
  return records
})
