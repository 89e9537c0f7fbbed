import '@/app/styles'
import { createApp } from 'vue'
import { createRouter, createWebHistory } from 'vue-router'
import ListPage from './ListPage.vue'

// Shows only the list, in a production build. `npm run bench:client` scrolls through it.
const router = createRouter({ history: createWebHistory(), routes: [{ path: '/:path(.*)*', component: ListPage }] })
createApp(ListPage).use(router).mount('#app')
