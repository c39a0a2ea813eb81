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

/** A colleague who is invited to join the visit. */
interface Peer {
  /** The `userId`. */
  peerPeopleId: string
  /** 1: comes along, 2: doesn't. Undefined before the answer. */
  confirmStatus?: 1 | 2
  confirmResult?: string
  confirmTime?: string
  /** The colleague's own approval for the outing or business trip. */
  workflowId?: string
}

/** `createId` is the planner, and `workflowId` the approval of the planner's outing or business trip. */
export interface Visit extends Omit<VisitForm, 'visitingRecordId' | 'peerPeopleIds'> {
  peers: Peer[]
}

const notInvited = () => new Refused('该拜访不存在或您未被邀请')
const noApproval = () => new Refused('请先发起外出或出差申请')

/** Visits to customers. All colleagues may read them. */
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
      fields: ['purpose', 'customerId', 'startTime', 'endTime', 'workflowId'],
      orders: [['customerId', {}]],
      // `state` is the id of the invited colleague's approval, by which `checkApproval` finds the visit.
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
      for (const visit of this.records.list({ where: { workflowId: id } })) this.notifyCancellation(visit)
    })
    people.onLeave(plannerId => {
      const from = formatDate(services.now())
      jobQueue.enqueueAll(
        'visit of leaver',
        this.records.ids({ ownerId: plannerId, where: { startTime: { from } } }),
      )
    })
    jobQueue.on('visit of leaver', id => {
      const visit = this.records.get(id)
      if (visit && this.isApprovalActive(visit.workflowId)) this.notifyCancellation(visit)
    })
    registerCustomerRecords(services, '拜访', this.records, {
      change: ({ createId }, { userId }) => createId === userId,
      dayField: 'endTime',
      firstDayField: 'startTime',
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
    return { list: this.showAll(list), total }
  }

  get({ companyId }: SessionUser, id: string) {
    const visit = this.records.get(id)
    if (visit?.companyId !== companyId) throw new Refused('该拜访不存在或您无权查看')
    return this.showAll([visit])[0]
  }

  private showAll(visits: Stored<Visit>[]): CrmVisit[] {
    const tripApprovalIds = visits.flatMap(({ workflowId, peers }) => [
      workflowId,
      ...peers.flatMap(peer => peer.workflowId ?? []),
    ])
    const statuses = new Map(
      this.approvals
        .pluck(['status'], { where: { id: tripApprovalIds } })
        .map(({ id, status }) => [id, status]),
    )
    // A missing approval was deleted, which is only possible after it was withdrawn or rejected.
    const statusOf = (workflowId?: string) => (workflowId ? (statuses.get(workflowId) ?? 4) : undefined)
    const userIds = visits.flatMap(({ createId, peers }) => [
      createId,
      ...peers.map(peer => peer.peerPeopleId),
    ])
    const users = this.services.people.usersById(userIds)
    return visits.map(({ id, peers, ...visit }) => {
      const plannerName = users.get(visit.createId)?.nickName ?? ''
      return {
        ...visit,
        visitingRecordId: id,
        customerName: this.customers.nameOf(visit.customerId),
        personnelName: this.contacts.nameOf(visit.customerContactId),
        createBy: plannerName,
        createName: plannerName,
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
   * Creates a visit, or changes one of the user's own. Each save sends all invitations again. `resubmittedId`: the
   * visit that an earlier submit of this form has created.
   */
  save(me: SessionUser, { visitingRecordId, peerPeopleIds, ...form }: VisitForm, resubmittedId = '') {
    // If the response to a new visit was lost, the form is sent again, maybe with changes. The approval shows that it
    // is the same visit.
    const previous = visitingRecordId
      ? this.records.get(visitingRecordId)
      : (this.records.get(resubmittedId) ??
        this.records.find({ ownerId: me.userId, where: { workflowId: form.workflowId } }))
    const hasAnswers = previous?.peers.some(({ confirmStatus }) => confirmStatus)
    // Without its approval, which the form may have replaced, the visit is cancelled until it is saved again.
    if (resubmittedId && hasAnswers && this.isApprovalActive(previous?.workflowId)) throw savedAlready()
    if (visitingRecordId && previous?.createId !== me.userId) throw new Refused('只有发起人可以修改拜访')
    this.customers.find(me, form.customerId)
    this.contacts.check(form.customerId, form.customerContactId)
    if (form.startTime > form.endTime) throw new Refused('开始时间必须小于结束时间')
    const peersById = new Map(previous?.peers.map(peer => [peer.peerPeopleId, peer]))
    const newPeerIds = peerPeopleIds.filter(id => !peersById.has(id))
    this.services.people.checkColleagues('同行人', newPeerIds, me.companyId)

    const peers = peerPeopleIds.map(id => peersById.get(id) ?? { peerPeopleId: id })
    const workflowId = visitingRecordId ? previous!.workflowId : form.workflowId
    if (!visitingRecordId) this.checkApproval(me.userId, workflowId, previous?.id)
    const visit = previous
      ? this.records.change(previous.id, { ...form, peers, workflowId })!
      : this.records.insert(
          { ...form, peers },
          { companyId: me.companyId, ownerId: me.userId, createdAt: this.services.now() },
        )
    // Jobs, since sending a hundred invitations at once would block the server for 200 ms.
    this.services.jobQueue.enqueueAll(
      'visit invitation',
      peerPeopleIds.map(id => `${visit.id} ${id}`),
    )
    return visit.id
  }

  /** Refuses approvals of other people, and those that another visit already uses. */
  private checkApproval(userId: string, workflowId: string, visitId?: string) {
    if (this.approvals.get(workflowId)?.createId !== userId) throw noApproval()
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

  /** Whether the approval is neither rejected nor withdrawn. */
  private isApprovalActive = (workflowId = '') => (this.approvals.get(workflowId)?.status ?? 4) < 3

  /**
   * Tells colleagues who wanted to come along that the visit is cancelled, and reminds them of their own valid
   * approvals.
   */
  private notifyCancellation({
    createId,
    customerId,
    startTime,
    endTime,
    addressType,
    peers,
  }: Stored<Visit>) {
    const { people, chat, now } = this.services
    // Approvals may also be rejected after the visit: then nobody needs a message.
    if (endTime < formatDate(now())) return
    const visit = `${people.nameOf(createId)} ${startTime.slice(0, 16)} 对${this.customers.nameOf(customerId)}的拜访`
    const tripLabel = addressType === 1 ? '外出申请' : '出差申请'
    for (const { peerPeopleId, confirmStatus, workflowId } of peers) {
      if (confirmStatus !== 1 || peerPeopleId === createId) continue
      const reminder = this.isApprovalActive(workflowId)
        ? `。您为同行发起的${tripLabel}仍然有效，请及时处理`
        : ''
      chat.write(peerPeopleId, `${visit}已取消，无需同行${reminder}`)
    }
  }

  private findInvitation(userId: string, id: string) {
    const visit = this.records.get(id)
    const peer = visit?.peers.find(({ peerPeopleId }) => peerPeopleId === userId)
    if (!visit || !peer) throw notInvited()
    return { visit, peer }
  }

  private changePeer({ id, peers }: Stored<Visit>, peer: Peer, changes: Partial<Peer>) {
    this.records.change(id, { peers: peers.map(each => (each === peer ? { ...peer, ...changes } : each)) })
  }

  /** Refuses if the planner has left the company, or if the planner's approval was rejected or withdrawn. */
  private checkTakesPlace({ createId, companyId, workflowId }: Stored<Visit>) {
    if (!this.services.people.isColleague(createId, companyId)) throw new Refused('发起人已离职，无需同行')
    if (!this.isApprovalActive(workflowId)) throw new Refused('该拜访的申请已撤回或被驳回，无需同行')
  }

  /**
   * Returns the id of the invited colleague's own approval for the outing or business trip. Repeated requests, also
   * from other phones, create no second one.
   */
  findOrCreateApproval(userId: string, visitId: string, create: () => string) {
    const { visit, peer } = this.findInvitation(userId, visitId)
    if (peer.confirmStatus === 2) throw new Refused('您已回复过该邀请')
    // Planners may invite themselves.
    if (visit.createId === userId) return visit.workflowId
    const existing = this.approvals.get(peer.workflowId ?? '')
    // Rejected and withdrawn approvals are replaced.
    if (existing && existing.status < 3) return existing.id
    this.checkTakesPlace(visit)
    const workflowId = create()
    this.changePeer(visit, peer, { workflowId })
    return workflowId
  }

  /** Invited colleagues can only answer once. Retries with the same answer change nothing. */
  answer(userId: string, { visitingRecordId, ...answer }: PeerAnswer) {
    const { visit, peer } = this.findInvitation(userId, visitingRecordId)
    if (answer.peerPeopleId !== userId) throw notInvited()
    if (peer.confirmStatus === answer.confirmStatus) return
    if (peer.confirmStatus) throw new Refused('您已回复过该邀请')
    if (answer.confirmStatus === 2 && !answer.confirmResult) throw new Refused('请输入原因')
    if (answer.confirmStatus === 1) {
      this.checkTakesPlace(visit)
      this.checkApproval(userId, answer.workflowId, visit.id)
    }
    this.changePeer(visit, peer, { ...answer, confirmTime: formatDate(this.services.now()) })
  }
}

export const visitsOf = defineDomain(services => new Visits(services))
