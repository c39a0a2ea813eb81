import type { KeyItem } from '../src/api/records/keyItems'
import type { Base } from './base'
import { Records } from './records'

export type KeptKeyItem = Omit<KeyItem, 'id' | 'sourceName' | 'createTime'>

/** What people have marked as important; `businessId` says of which record. */
export const keyItemRecords = ({ db }: Pick<Base, 'db'>) =>
  new Records<KeptKeyItem>(db, 'key-item', {
    fields: ['businessId', 'content', 'label', 'source', 'status', 'isTop'],
    orders: [['createId', { isTop: 'desc' }]],
    long: ['description'],
    unlisted: ['accessory'],
    texts: ({ content, description }) => [content, description ?? ''],
  })
