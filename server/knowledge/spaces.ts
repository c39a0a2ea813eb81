import type { Base } from '../base'
import { Records } from '../storage/records'

/** A collection of articles for its members, who may work in different companies. */
export interface Space {
  spaceName: string
  avatar: string
  /** `userId`s. */
  members: string[]
}

/** The app can't create spaces. */
export const spaceRecords = ({ db }: Pick<Base, 'db'>) =>
  new Records<Space>(db, 'knowledge-space', {
    fields: ['spaceName'],
    people: ({ members }) => members.map(person => ({ person, role: 'member' })),
  })
