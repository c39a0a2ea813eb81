import type { CrmVisit } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { Refused, savedAlready } from '../http/responses'
import { approvalsOf } from '../approvals/approvals'
import { approvalRecords } from '../approvals/approvalRecords'
import { Records, type Stored } from '../storage/records'
import { periodText } from '../texts'
import { defineDomain, type Services } from '../services'
import { contactsOf } from './contacts'
import { customersOf } from './customers'
import { registerCustomerRecords } from './customerRecords'
import type { PeerAnswer, VisitForm, VisitSearch } from './visitRequests'

/** A colleague who is invited to come along. */
interface Peer {
  /** The `userId`. */
  peerPeopleId: string
  /** 1 comes, 2 does not; nothing before the answer. */
  confirmStatus?: 1 | 2
  confirmResult?: string
  confirmTime?: string
  /** The peer's own approval of the way. */
  workflowId?: string
}

/** Whoever plans it is the owner. `workflowId` is the owner's outing or business trip. */
export interface Visit extends Omit<VisitForm, 'visitingRecordId' | 'peerPeopleIds'> {
  peers: Peer[]
}

const notInvited = () => new Refused('该拜访不存在或您未被邀请')
const notAsked = () => new Refused('请先发起外出或出差申请')

/** Visits to the company's customers. All colleagues read them. Whoever asks is the first argument. */
class Visits {
  readonly records
  private readonly approvals
  private readonly customers
  private readonly contacts

  constructor(private readonly services: Services) {
    const { db, jobQueue, people } = services
    this.approvals = approvalRecords(services)
    this.customers = customersOf(services)
    this.contacts = contactsOf(services)
    this.records = new Records<Visit>(db, 'visit', {
      fields: ['purpose', 'customerId', 'startTime', 'workflowId'],
      orders: [['customerId', {}]],
      // By the state a visit is found for the approval of somebody who comes along.
      people: ({ peers }) =>
        peers.map(({ peerPeopleId, workflowId }) => ({
          person: peerPeopleId,
          role: 'peer',
          state: workflowId,
        })),
      searchTexts: ({ purpose, customerId, address, result }) => [
        purpose,
        this.customers.nameOf(customerId),
        address,
        result,
      ],
      shortenedFields: ['result'],
    })
    jobQueue.on('visit invitation', subject => {
      const [id, peer] = subject.split(' ')
      this.invite(id, peer)
    })
    approvalsOf(services).onRejectOrWithdraw(({ id }) => {
      for (const visit of this.records.list({ where: { workflowId: id } })) this.callOff(visit)
    })
    people.onLeave(planner => {
      const from = formatDate(services.now())
      jobQueue.enqueueAll(
        'visit of leaver',
        this.records.ids({ ownerId: planner, where: { startTime: { from } } }),
      )
    })
    jobQueue.on('visit of leaver', id => {
      const visit = this.records.get(id)
      if (visit && this.isOn(visit.workflowId)) this.callOff(visit)
    })
    registerCustomerRecords(services, '拜访', this.records, {
      change: ({ createId }, { userId }) => createId === userId,
      dayField: 'startTime',
      show: ({ startTime, endTime, createId, peers }) => ({
        facts: {
          时间: periodText(startTime, endTime),
          拜访人: [createId],
          同行人: peers.map(({ peerPeopleId }) => peerPeopleId),
        },
      }),
    })
  }

  list({ companyId }: SessionUser, { purpose, customerId, createId, peerPeopleId, ...page }: VisitSearch) {
    const { list, total } = this.records.page(page, {
      companyId,
      ownerId: createId,
      people: peerPeopleId ? { person: peerPeopleId, role: 'peer' } : undefined,
      where: { purpose: { contains: purpose }, customerId },
    })
    return { list: this.shown(list), total }
  }

  get({ companyId }: SessionUser, id: string) {
    const visit = this.records.get(id)
    if (visit?.companyId !== companyId) throw new Refused('该拜访不存在或您无权查看')
    return this.shown([visit])[0]
  }

  private shown(visits: Stored<Visit>[]): CrmVisit[] {
    const ways = visits.flatMap(({ workflowId, peers }) => [
      workflowId,
      ...peers.flatMap(peer => peer.workflowId ?? []),
    ])
    const statuses = new Map(
      this.approvals.pluck(['status'], { where: { id: ways } }).map(({ id, status }) => [id, status]),
    )
    // Only what was withdrawn or rejected can be deleted.
    const statusOf = (workflowId?: string) => (workflowId ? (statuses.get(workflowId) ?? 4) : undefined)
    const userIds = visits.flatMap(({ createId, peers }) => [
      createId,
      ...peers.map(peer => peer.peerPeopleId),
    ])
    const users = this.services.people.usersById(userIds)
    return visits.map(({ id, peers, ...visit }) => {
      const planner = users.get(visit.createId)?.nickName ?? ''
      return {
        ...visit,
        visitingRecordId: id,
        customerName: this.customers.nameOf(visit.customerId),
        personnelName: this.contacts.nameOf(visit.customerContactId),
        createBy: planner,
        createName: planner,
        status: statusOf(visit.workflowId),
        peerPeopleIds: peers.map(({ peerPeopleId }) => peerPeopleId).join(),
        visitingRecordPeerPeopleVoList: peers.map(peer => {
          const user = users.get(peer.peerPeopleId)
          return {
            ...peer,
            visitingRecordPeerPeopleId: `${id}-${peer.peerPeopleId}`,
            visitingRecordId: id,
            peerPeopleName: user?.nickName ?? '',
            userCode: user?.userCode ?? '',
            deptName: user?.dept?.deptName ?? '',
            postName: user?.postName ?? '',
            phonenumber: user?.phonenumber ?? '',
            confirmStatus: peer.confirmStatus ?? null,
            status: statusOf(peer.workflowId),
          }
        }),
      }
    })
  }

  /**
   * Plans a visit, or changes one of the caller's own. With each save its companions get the invitation. `added`: the
   * form comes again with another text, and this is what it has added.
   */
  save(me: SessionUser, { visitingRecordId, peerPeopleIds, ...form }: VisitForm, added = '') {
    // Who got no answer to a new one sends it again, perhaps with other words: its approval tells which one it is.
    const former = visitingRecordId
      ? this.records.get(visitingRecordId)
      : (this.records.get(added) ??
        this.records.find({ ownerId: me.userId, where: { workflowId: form.workflowId } }))
    if (added && former?.peers.some(({ confirmStatus }) => confirmStatus)) throw savedAlready()
    if (visitingRecordId && former?.createId !== me.userId) throw new Refused('只有发起人可以修改拜访')
    this.customers.find(me, form.customerId)
    this.contacts.check(form.customerId, form.customerContactId)
    if (form.startTime > form.endTime) throw new Refused('开始时间必须小于结束时间')
    const known = new Map(former?.peers.map(peer => [peer.peerPeopleId, peer]))
    const invited = peerPeopleIds.filter(id => !known.has(id))
    this.services.people.checkColleagues('同行人', invited, me.companyId)

    const peers = peerPeopleIds.map(id => known.get(id) ?? { peerPeopleId: id })
    const workflowId = visitingRecordId ? former!.workflowId : form.workflowId
    if (!visitingRecordId) this.checkWay(me.userId, workflowId, former?.id)
    const visit = former
      ? this.records.change(former.id, { ...form, peers, workflowId })!
      : this.records.insert(
          { ...form, peers },
          { companyId: me.companyId, ownerId: me.userId, createdAt: this.services.now() },
        )
    // A hundred at once would hold up the server for 200 ms.
    this.services.jobQueue.enqueueAll(
      'visit invitation',
      peerPeopleIds.map(id => `${visit.id} ${id}`),
    )
    return visit.id
  }

  /** Who goes has asked for this way, and for no other visit. */
  private checkWay(userId: string, workflowId: string, visitId?: string) {
    if (this.approvals.get(workflowId)?.createId !== userId) throw notAsked()
    const other =
      this.records.find({ where: { workflowId } }) ??
      this.records.find({ people: { person: userId, role: 'peer', state: workflowId } })
    if (other && other.id !== visitId) throw new Refused('该申请已用于其他拜访')
  }

  private invite(visitingRecordId: string, peerPeopleId: string) {
    const { people, chat } = this.services
    const visit = this.records.get(visitingRecordId)
    const peer = visit?.peers.find(each => each.peerPeopleId === peerPeopleId)
    if (!visit || !peer) return
    const { createId, customerId, startTime, endTime, latitude, longitude, address, workflowId } = visit
    chat.notify({
      to: peerPeopleId,
      from: createId,
      description: 'customVisit',
      data: {
        createBy: people.nameOf(createId),
        customerName: this.customers.nameOf(customerId),
        personnelName: this.contacts.nameOf(visit.customerContactId),
        startTime,
        endTime,
        latitude,
        longitude,
        address,
        customerId,
        createId,
        peerPeopleId,
        visitingRecordId,
        workflowId,
        confirmStatus: peer.confirmStatus ?? null,
        confirmResult: peer.confirmResult,
      },
    })
  }

  /** Neither rejected nor withdrawn. */
  private isOn = (workflowId = '') => (this.approvals.get(workflowId)?.status ?? 4) < 3

  /** Who has agreed to come along has asked for an outing of their own, which goes on. */
  private callOff({ createId, customerId, startTime, endTime, addressType, peers }: Stored<Visit>) {
    const { people, chat, now } = this.services
    // Some outings are rejected when they are over.
    if (endTime < formatDate(now())) return
    const visit = `${people.nameOf(createId)}${startTime.slice(0, 16)}对${this.customers.nameOf(customerId)}的拜访`
    const way = addressType === 1 ? '外出申请' : '出差申请'
    for (const { peerPeopleId, confirmStatus, workflowId } of peers) {
      if (confirmStatus !== 1 || peerPeopleId === createId) continue
      const reminder = this.isOn(workflowId) ? `。您为同行发起的${way}仍然有效，请及时处理` : ''
      chat.write(peerPeopleId, `${visit}已取消，无需同行${reminder}`)
    }
  }

  private find(me: string, id: string) {
    const visit = this.records.get(id)
    const peer = visit?.peers.find(({ peerPeopleId }) => peerPeopleId === me)
    if (!visit || !peer) throw notInvited()
    return { visit, peer }
  }

  private change({ id, peers }: Stored<Visit>, peer: Peer, changes: Partial<Peer>) {
    this.records.change(id, { peers: peers.map(each => (each === peer ? { ...peer, ...changes } : each)) })
  }

  /** Nobody comes along with somebody who does not go. */
  private checkTakesPlace({ createId, companyId, workflowId }: Stored<Visit>) {
    if (!this.services.people.isColleague(createId, companyId)) throw new Refused('发起人已离职，无需同行')
    if (!this.isOn(workflowId)) throw new Refused('该拜访的申请已撤回或被驳回，无需同行')
  }

  /** The invited person's own approval of the way: one, from whatever phone and however often it is asked for. */
  findOrCreateApproval(me: string, visitId: string, create: () => string) {
    const { visit, peer } = this.find(me, visitId)
    if (peer.confirmStatus === 2) throw new Refused('您已回复过该邀请')
    // Some tick themselves too.
    if (visit.createId === me) return visit.workflowId
    const known = this.approvals.get(peer.workflowId ?? '')
    // One that was rejected or withdrawn is asked for anew.
    if (known && known.status < 3) return known.id
    this.checkTakesPlace(visit)
    const workflowId = create()
    this.change(visit, peer, { workflowId })
    return workflowId
  }

  /** An invited person answers once. The same answer again, after a lost one, changes nothing. */
  answer(me: string, { visitingRecordId, ...answer }: PeerAnswer) {
    const { visit, peer } = this.find(me, visitingRecordId)
    if (answer.peerPeopleId !== me) throw notInvited()
    if (peer.confirmStatus === answer.confirmStatus) return
    if (peer.confirmStatus) throw new Refused('您已回复过该邀请')
    if (answer.confirmStatus === 2 && !answer.confirmResult) throw new Refused('请输入原因')
    if (answer.confirmStatus === 1) {
      this.checkTakesPlace(visit)
      this.checkWay(me, answer.workflowId, visit.id)
    }
    this.change(visit, peer, { ...answer, confirmTime: formatDate(this.services.now()) })
  }
}

export const visitsOf = defineDomain(services => new Visits(services))
