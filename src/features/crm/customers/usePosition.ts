import { shallowRef } from 'vue'
import { onShow, topPage, usePage } from '@/app/navigation/pageStack'
import { isPermissionDenied } from '@/components/dialogs/permissions'
import { showLocationDenied, withPermission } from '@/components/dialogs/withPermission'
import { getPosition, type Position } from '@/platform/location'
import { canLocate } from '@/platform/permission'

/** Who does not let the phone be located is told once in a session, and sees the customers without distances. */
let refused = false
let told = false

/** Where the phone is, each time the page shows. */
export function usePosition(onFound: () => unknown) {
  const page = usePage()
  const position = shallowRef<Position>()

  async function locate() {
    refused = false
    try {
      const found = await getPosition()
      if (page !== topPage()) return
      position.value = found
      await onFound()
    } catch (failure) {
      // One that took too long may be there the next time.
      if (!isPermissionDenied(failure)) return
      refused = true
      if (told || page !== topPage()) return
      told = true
      showLocationDenied()
    }
  }

  onShow(async () => {
    // Some allow it in the settings then.
    if (refused && !(await canLocate())) return
    // Until it is allowed.
    refused = true
    withPermission('LOCATION', locate)
  })
  return position
}
