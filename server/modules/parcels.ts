import { Hono } from 'hono'
import { z } from 'zod'
import type { ParcelTracking } from '../../src/api/records/service'
import { body, ok } from '../http/responses'
import { Records } from '../storage/records'
import { sampleParcels } from '../seed/parcels'
import type { RouteEnv, Services } from '../services'

interface Parcel extends Required<Pick<ParcelTracking, 'state' | 'data'>> {
  logisticCode: string
}

const parcelsOf = ({ db }: Services) => new Records<Parcel>(db, 'parcel', { fields: ['logisticCode'] })

export const migrations = {
  'parcel samples'(services: Services) {
    for (const parcel of sampleParcels) parcelsOf(services).insert(parcel, { companyId: '' })
  },
}

/** Tracks parcels. The response contains JSON as text, like those of courier companies. */
export function routes(services: Services) {
  const parcels = parcelsOf(services)
  return new Hono<RouteEnv>().post('/system/dict/data/expressInquiry', async c => {
    const { logisticCode } = await body(c, z.object({ logisticCode: z.coerce.string() }))
    const parcel = parcels.find({ where: { logisticCode } })
    const tracking: ParcelTracking = parcel
      ? { state: parcel.state, data: parcel.data }
      : { returnCode: 500, message: '查无结果，请核对单号或稍后再查' }
    return ok(c, JSON.stringify(tracking))
  })
}
