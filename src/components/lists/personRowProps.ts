interface Profile {
  avatar?: string
  nick?: string
}

export interface ListedPerson {
  userID?: string
  conversationID?: string
  avatar?: string
  remark?: string
  nickName?: string
  name?: string
  profile?: Profile
  userProfile?: Profile
}

export type PeopleListKind = 'chat' | 'frequent' | 'share' | 'plain'

export interface PersonRowProps {
  name: string
  ownName?: string
  remark?: string
  avatar?: string
}

/**
 * Returns the props of a person's row. `remark` is the name that the user gave them. For "chat" and "frequent", it
 * replaces their own name; for "plain", it is shown after it.
 */
export function personRowProps(
  person: ListedPerson & object,
  kind: PeopleListKind,
  nameKey = 'nickName',
): PersonRowProps {
  const { avatar, remark, nickName = '', name = '', profile, userProfile } = person
  switch (kind) {
    case 'chat':
      return { avatar: profile?.avatar, name: remark || profile?.nick || nickName, ownName: profile?.nick }
    case 'frequent':
      return {
        avatar: userProfile?.avatar,
        name: remark || userProfile?.nick || '',
        ownName: userProfile?.nick,
      }
    case 'share':
      return { avatar, name: nickName }
    default:
      return { avatar, name: (person as Record<string, string | undefined>)[nameKey] || name, remark }
  }
}
