import { addClockIn, editClockIn } from '@/api/attendance'
import { getAddress } from '@/api/places'
import type { Address } from '@/api/records/address'
import type { ClockInDetail, PersonalAttendanceRecordVo, PunchSetting } from '@/api/records/attendance'
import { formatDate } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { uploadFile, showUploadFailure, withUploadProgress } from '@/app/files/upload'
import { withPermission } from '@/components/dialogs/withPermission'
import type { Position } from '@/platform/location'
import { chooseImages, compressImage } from '@/platform/media'
import { toCheckinStatus, toShiftKind } from '../rules/clocking'
import type { DayPoint } from '../rules/points'

export interface ClockRequest {
  userId: string
  /** The day on which the shift starts. */
  day: PersonalAttendanceRecordVo
  point: DayPoint
  position: Position
  range: { place?: PunchSetting; metresOutside: number }
  imageUrl?: string
  /** Retries send the same data, so that the server repeats its response instead of clocking in again. */
  detail?: ClockInDetail
}

/** Returns nothing if the user takes no photo. */
const takePhoto = () =>
  new Promise<File | undefined>((resolve, reject) =>
    withPermission('CAMERA', () =>
      chooseImages({ source: 'camera', count: 1 })
        .then(([photo]) => photo && compressImage(photo))
        .then(resolve, reject),
    ),
  )

/** "上海市-浦东新区-…" */
export function addressText(address?: Address) {
  if (!address) return ''
  const { province, city, district, street, streetNum, poiName } = address
  return [province, city, district, street, streetNum, poiName].filter(Boolean).join('-')
}

async function createDetail({
  day,
  point,
  position,
  range,
  imageUrl = '',
}: ClockRequest): Promise<ClockInDetail> {
  const { latitude, longitude } = position
  // If the address can't be loaded, the record has the coordinates instead.
  const address = await getAddress({ latitude, longitude }, { quiet: true })
  const coordinates = `${latitude.toFixed(5)},${longitude.toFixed(5)}`
  // Without a map service, addresses have coordinates instead of a street, so the name of the place is used.
  const isNamed = range.place && !range.metresOutside && !address?.data.street
  const now = Date.now()
  return {
    shiftId: range.place?.shiftId ?? point.shiftId,
    latitude,
    longitude,
    location: isNamed ? range.place!.location : addressText(address?.data) || coordinates,
    checkinType: point.checkinType,
    commuteTimes: point.serialNumber,
    checkinTime: formatDate(now),
    checkinStatus: toCheckinStatus(point, toShiftKind(day), now).checkinStatus,
    locationStatus: range.metresOutside ? 2 : 1,
    cardPunchingMethod: 1,
    imageUrl,
  }
}

/** Stores a clock record, with a photo if the user is out of range. Returns whether the dialog can close. */
export async function submitClock(clock: ClockRequest) {
  const { userId, day, point, range } = clock
  const record = day.checkinRecordVo
  if (range.metresOutside && !clock.imageUrl) {
    const photo = await takePhoto().catch(error => void console.error(error))
    if (!photo) {
      toast('未拍摄照片，打卡未提交')
      return true
    }
    try {
      clock.imageUrl = await withUploadProgress(
        run => uploadFile(photo, { flag: '1019', ...run }),
        '资源上送中',
      )
    } catch (error) {
      showUploadFailure(error)
      return false
    }
  }
  const detail = (clock.detail ??= await createDetail(clock))
  const answer = record?.checkinRecordDetailsVos.length
    ? await editClockIn({
        ...detail,
        checkinRecordId: record.checkinRecordId,
        checkinRecordDetailsId: point.clock?.checkinRecordDetailsId ?? '',
      })
    : await addClockIn({
        attendanceDate: day.date,
        shiftId: point.shiftId,
        userId,
        shiftType: day.shiftVo?.shiftType ?? 1,
        detailsEditBo: detail,
      })
  if (answer) toast('打卡成功')
  return !!answer
}
