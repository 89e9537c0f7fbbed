import type { RouteRecordRaw } from 'vue-router'

/** Only part of the development build. */
export const workbenchRoutes: RouteRecordRaw[] = [
  {
    name: 'workbench',
    path: '/workbench/:sample(.*)*',
    component: () => import('./WorkbenchPage.vue'),
    meta: { public: true, menu: false },
  },
]
