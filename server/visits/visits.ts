import { formatDate } from '../../src/app/dates'
import { approvalRecords } from '../approvals/store'
import { Refused } from '../answers'
import { Records, type Stored } from '../records'
import { domain, type Services } from '../services'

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

/** Whoever plans it is the owner. */
export interface Visit {
  customerName: string
  personnelName: string
  startTime: string
  endTime: string
  address: string
  latitude: string
  longitude: string
  /** The owner's outing or business trip. */
  workflowId: string
  peers: Peer[]
}

interface Answer extends Required<Omit<Peer, 'confirmTime'>> {
  visitingRecordId: string
}

export const visitRecords = ({ db }: Pick<Services, 'db'>) => new Records<Visit>(db, 'visit')

const notInvited = () => new Refused('该拜访不存在或您未被邀请')

export class Visits {
  private readonly records
  private readonly approvals

  constructor(private readonly services: Pick<Services, 'db' | 'now'>) {
    this.records = visitRecords(services)
    this.approvals = approvalRecords(services)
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

  /** The invited person's own approval of the way: one, from whatever phone and however often it is asked for. */
  approvalOf(me: string, visitId: string, create: () => string) {
    const { visit, peer } = this.find(me, visitId)
    if (peer.confirmStatus === 2) throw new Refused('您已回复过该邀请')
    const known = this.approvals.get(peer.workflowId ?? '')
    // One that was rejected or withdrawn is asked for anew.
    if (known && known.status < 3) return known.id
    const workflowId = create()
    this.change(visit, peer, { workflowId })
    return workflowId
  }

  /** An invited person answers once. The same answer again, after a lost one, changes nothing. */
  answer(me: string, { visitingRecordId, ...answer }: Answer) {
    const { visit, peer } = this.find(me, visitingRecordId)
    if (answer.peerPeopleId !== me) throw notInvited()
    if (peer.confirmStatus === answer.confirmStatus) return
    if (peer.confirmStatus) throw new Refused('您已回复过该邀请')
    if (answer.confirmStatus === 2 && !answer.confirmResult) throw new Refused('请输入原因')
    if (answer.confirmStatus === 1 && this.approvals.get(answer.workflowId)?.createId !== me)
      throw new Refused('请先发起外出或出差申请')
    this.change(visit, peer, { ...answer, confirmTime: formatDate(this.services.now()) })
  }
}

export const visitsOf = domain(services => new Visits(services))
