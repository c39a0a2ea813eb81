import 'vant/es/dialog/style/index'
import { closeDialog, showConfirmDialog } from 'vant'
import { catchBack } from './overlay'
import { topPage } from './pageStack'

interface Words {
  title?: string
  yes?: string
  /** Empty when there is nothing to decide. */
  no?: string
}

/** Asks the user before something that can't be undone. The back action answers no. */
export async function ask(message: string, { title, yes = '确定', no = '取消' }: Words = {}) {
  let release = () => {}
  const dismissed = new Promise<boolean>(resolve => {
    release = catchBack(() => {
      closeDialog()
      resolve(false)
    })
  })
  const answered = showConfirmDialog({
    title,
    message,
    confirmButtonText: yes,
    cancelButtonText: no,
    showCancelButton: !!no,
    closeOnPopstate: false,
    teleport: topPage()?.element.value,
  }).then(
    () => true,
    () => false,
  )
  return Promise.race([answered, dismissed]).finally(release)
}
