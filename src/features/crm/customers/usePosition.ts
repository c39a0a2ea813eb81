import { shallowRef } from 'vue'
import { onShow, topPage, usePage } from '@/app/navigation/pageStack'
import { isPermissionDenied } from '@/components/dialogs/permissions'
import { showLocationDenied, withPermission } from '@/components/dialogs/withPermission'
import { getPosition, type Position } from '@/platform/location'
import { canLocate } from '@/platform/permission'

/** Users who deny the location see no distances, and one message until the app restarts. */
let isDenied = false
let hasShownDenial = false

/** Locates the phone each time the page is shown. */
export function usePosition(onFound: () => unknown) {
  const page = usePage()
  const position = shallowRef<Position>()

  async function locate() {
    isDenied = false
    try {
      const found = await getPosition()
      if (page !== topPage()) return
      position.value = found
      await onFound()
    } catch (failure) {
      // After a timeout, the next attempt may succeed.
      if (!isPermissionDenied(failure)) return
      isDenied = true
      if (hasShownDenial || page !== topPage()) return
      hasShownDenial = true
      showLocationDenied()
    }
  }

  onShow(async () => {
    // The user may have allowed the location in the settings.
    if (isDenied && !(await canLocate())) return
    // `locate` resets this if the user allows the location.
    isDenied = true
    withPermission('LOCATION', locate)
  })
  return position
}
