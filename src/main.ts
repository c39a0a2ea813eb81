// Must come first: replaces blocked browser storage, which other modules use.
import './platform/storageFallback'
import { createApp, watch } from 'vue'
import { sessionRecord, sessionToken } from './api/currentSession'
import App from './App.vue'
import { entryPage, router } from './app/navigation/pageStack'
import { addPages, setPageLoader } from './app/navigation/pageTable'
import { retryUntilLoaded } from './app/requests/retryUntilLoaded'
import { pages } from './features/sign-in/pages'
import { pinia } from './stores/pinia'
import './theme.css'
// Bundled with the app, so that the first screen on a new phone needs no second request.
import './features/sign-in/SignInPage.vue'

addPages(pages)
setPageLoader(() => {
  // Sets the time zone, which the pages for signing in don't need.
  void retryUntilLoaded(() => import('./app/formatting/dates')).then(({ setCompanyTimeZone }) =>
    watch(() => sessionRecord.value?.timeZone, setCompanyTimeZone, { immediate: true, flush: 'sync' }),
  )
  return import('./pages')
})

function start() {
  // Loads the page with the tabs at the same time as the page lists.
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

// Browsers that have `toReversed` need none of the polyfills.
if ('toReversed' in Array.prototype) start()
else void import('./platform/polyfills').finally(start)
