// Before all that reads from it.
import './platform/storageFallback'
import { createApp, watch } from 'vue'
import { sessionRecord, sessionToken } from './api/currentSession'
import App from './App.vue'
import { entryPage, router } from './app/navigation/pageStack'
import { addPages, setPageLoader } from './app/navigation/pageTable'
import { pages } from './features/sign-in/pages'
import { pinia } from './stores/pinia'
import './theme.css'
// The first screen of a new phone comes with the app: no second load before it shows.
import './features/sign-in/SignInPage.vue'

addPages(pages)
setPageLoader(() => {
  // The sign-in page shows no times. All others come after this: they need the same file, and one of their own.
  import('./app/formatting/dates').then(
    ({ setCompanyTimeZone }) =>
      watch(() => sessionRecord.value?.timeZone, setCompanyTimeZone, { immediate: true, flush: 'sync' }),
    () => {},
  )
  return import('./pages')
})

function start() {
  // Beside the lists, not after them.
  if (sessionToken.value && ['/', entryPage].includes(location.pathname))
    import('./features/home/TabPage.vue').catch(() => {})

  createApp(App).use(pinia).use(router).mount('#app')

  const hasMouse = matchMedia('(any-pointer: fine)').matches
  if (hasMouse)
    import('./components/desktopInput').then(
      ({ supportDesktopInput }) => supportDesktopInput(),
      () => {},
    )
}

// Browsers that have this need none of the polyfills.
if ('toReversed' in Array.prototype) start()
else void import('./platform/polyfills').finally(start)
