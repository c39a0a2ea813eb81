import { createApp } from 'vue'
import App from './App.vue'
import { router } from './app/pageStack'
import { pinia } from './stores/session'
import './theme.css'

createApp(App).use(pinia).use(router).mount('#app')
