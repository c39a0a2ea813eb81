import { setToastDefaultOptions, type ToastOptions } from 'vant'
import 'vant/es/toast/style/index'

export { closeToast, showLoadingToast, showToast } from 'vant'

// Makes screen readers announce toasts. Vant accepts `role`, but its types don't have it.
setToastDefaultOptions({ role: 'alert' } as ToastOptions)
