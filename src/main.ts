import { createApp } from 'vue'
import App from './App.vue'
import { router } from './app/pageStack'
import { pinia } from './stores/session'
import './pages'
import './theme.css'
// The first screen of a new phone comes with the app: no second load before it shows.
import './features/sign-in/SignInPage.vue'

createApp(App).use(pinia).use(router).mount('#app')
