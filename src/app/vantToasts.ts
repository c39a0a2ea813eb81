import { setToastDefaultOptions, type ToastOptions } from 'vant'
import 'vant/es/toast/style/index'

export { closeToast, showLoadingToast, showToast } from 'vant'

// Has screen readers announce each notice. Vant passes the role on to the element, but its types lack it.
setToastDefaultOptions({ role: 'alert' } as ToastOptions)
