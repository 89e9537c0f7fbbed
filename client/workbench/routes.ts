import type { RouteRecordRaw } from 'vue-router'

/** Exists in development only. */
export const workbenchRoutes: RouteRecordRaw[] = [
  {
    name: 'workbench',
    path: '/workbench/:sample(.*)*',
    component: () => import('./WorkbenchPage.vue'),
    meta: { public: true, menu: false },
  },
]
