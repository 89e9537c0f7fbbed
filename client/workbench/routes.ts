import type { RouteRecordRaw } from 'vue-router'

/** These routes exist only in the development build. */
export const workbenchRoutes: RouteRecordRaw[] = [
  {
    name: 'workbench',
    path: '/workbench/:sample(.*)*',
    component: () => import('./WorkbenchPage.vue'),
    meta: { public: true, menu: false },
  },
]
