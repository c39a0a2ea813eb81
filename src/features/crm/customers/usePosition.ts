import { shallowRef } from 'vue'
import { onShow, topPage, usePage } from '@/app/pageStack'
import { isRefusal } from '@/components/dialogs/permissions'
import { tellNoPosition, whenAllowed } from '@/components/dialogs/whenAllowed'
import { getPosition, type Position } from '@/platform/location'
import { mayLocate } from '@/platform/permission'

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
      if (!isRefusal(failure)) return
      refused = true
      if (told || page !== topPage()) return
      told = true
      tellNoPosition()
    }
  }

  onShow(async () => {
    // Some allow it in the settings then.
    if (refused && !(await mayLocate())) return
    // Until it is allowed.
    refused = true
    whenAllowed('LOCATION', locate)
  })
  return position
}
