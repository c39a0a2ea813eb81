import type { Expert } from '../../src/api/records/university'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../http/responses'
import { industries } from '../dictionaries/dictionaries'
import { pageOf, Records, type PageQuery } from '../storage/records'
import { excerptOf } from '../texts'
import { defineDomain, type Services } from '../services'
import { articlesOf, type Articles } from './articles'

/** Experts are the authors of university classes. */
interface Profile {
  introduction: string
  /** A colleague who receives friend requests for the expert. */
  assistantUserId: string
}

interface ExpertsQuery extends PageQuery {
  queryType: 0 | 1
  industryCode?: string
  expertName?: string
}

class Experts {
  private readonly profiles
  private readonly follows

  constructor(
    private readonly services: Services,
    private readonly articles: Articles,
  ) {
    this.profiles = new Records<Profile>(services.db, 'expert-profile')
    this.follows = articles.follows
    // People who have left neither follow others nor have followers.
    services.people.onLeave(leaverId => {
      this.follows.removeAll(leaverId)
      this.follows.removeAllBy(leaverId)
    })
  }

  private profileOf = (userId: string) =>
    this.profiles.get(`expert ${userId}`) ?? { introduction: '', assistantUserId: '' }

  private show(me: SessionUser, userIds: string[]): Expert[] {
    const { people } = this.services
    const followed = this.follows.filterMarked(userIds, me.userId)
    const users = people.usersById(userIds)
    return userIds.flatMap(userId => {
      const user = users.get(userId)
      if (!user) return []
      const { introduction, assistantUserId } = this.profileOf(userId)
      const assistant = assistantUserId ? people.user(assistantUserId) : undefined
      const isActive = assistant && people.isActive(assistant.userCode)
      return {
        id: userId,
        userId,
        userCode: user.userCode,
        expertName: user.nickName,
        userLabel: user.postName ?? '',
        expertLog: user.avatar,
        introduction,
        isConcern: followed.has(userId) ? 1 : 0,
        focusCount: this.follows.countMarkedBy(userId),
        followedCount: this.follows.count(userId),
        hasLeft: !people.isActive(user.userCode),
        ...(isActive && {
          assistantUserId,
          assistantUserName: assistant.nickName,
          assistantUserCode: assistant.userCode,
        }),
      }
    })
  }

  private page(me: SessionUser, userIds: string[], query: PageQuery) {
    const { list, total } = pageOf(userIds, query)
    const shown = this.show(me, list).map(expert => ({
      ...expert,
      introduction: excerptOf(expert.introduction),
    }))
    return { list: shown, total }
  }

  /** Authors, except leavers, whose university classes the user may see. Most followers first. */
  list(me: SessionUser, { queryType, industryCode, expertName, ...page }: ExpertsQuery) {
    const { people } = this.services
    const visibleClasses = { person: this.articles.access.membershipsOf(me, 'class'), role: 'class' }
    const authors = this.articles.records.countBy('createId', { people: visibleClasses })
    const followed = queryType === 1 ? new Set(this.follows.idsMarkedBy(me.userId)) : undefined
    const id = [...authors.keys()].filter(userId => !followed || followed.has(userId))
    const industry = industries.find(entry => entry.industryCode === industryCode)?.industryName
    const companyId = industryCode ? people.companies.ids({ where: { industry: industry ?? '' } }) : undefined
    const expertIds = people.accounts.ids({
      where: { id, companyId, nickName: { contains: expertName }, gone: false },
    })
    const followers = this.follows.counts()
    const countOf = (userId: string) => followers.get(userId) ?? 0
    expertIds.sort((one, other) => countOf(other) - countOf(one))
    return this.page(me, expertIds, page)
  }

  listFollows(
    me: SessionUser,
    { queryType, userId, ...page }: PageQuery & { queryType: 0 | 1; userId: string },
  ) {
    return this.page(
      me,
      queryType === 0 ? this.follows.idsMarkedBy(userId) : this.follows.userIdsOn(userId),
      page,
    )
  }

  get = (me: SessionUser, userId: string) => this.show(me, [userId])[0] ?? null

  follow({ userId }: SessionUser, expertId: string) {
    const { people } = this.services
    if (expertId === userId) throw new Refused('不能关注自己')
    if (!people.accounts.find({ where: { id: expertId, gone: false } })) throw new Refused('该专家已离职')
    return this.follows.add(expertId, userId)
  }

  unfollow = ({ userId }: SessionUser, expertId: string) => this.follows.remove(expertId, userId)

  edit({ userId, companyId }: SessionUser, { introduction, assistantUserId }: Profile) {
    if (assistantUserId && !this.services.people.isColleague(assistantUserId, companyId))
      throw new Refused('助理已离职，请重新选择')
    const id = `expert ${userId}`
    if (!this.profiles.change(id, { introduction, assistantUserId }))
      this.profiles.insert({ introduction, assistantUserId }, { companyId, ownerId: userId }, id)
  }
}

export const expertsOf = defineDomain(services => new Experts(services, articlesOf(services)))
