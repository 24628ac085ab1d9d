import { createRouter, createWebHistory, type Router, type RouteRecordRaw } from 'vue-router'
import type { AppServices } from '@/services'
import { createHasVaults } from './hasVaults'
import AuthLayout from './layout/AuthLayout.vue'
import DefaultLayout from './layout/DefaultLayout.vue'
import ErrorPage from './pages/ErrorPage.vue'
import Overview from './pages/Overview.vue'
import { rememberShownScreen } from './showedVault'

/** A layout is the parent of the pages that it frames. Other folders add theirs with `router.addRoute`. */
function createRoutes(services: AppServices): RouteRecordRaw[] {
  const hasVaults = createHasVaults(services)
  const isMobile = services.config.platform === 'mobile'
  return [
    {
      path: '/',
      component: DefaultLayout,
      children: [
        {
          path: '',
          name: 'index',
          component: Overview,
          beforeEnter: isMobile ? () => ({ path: '/mobile', query: { level: '0' }, replace: true }) : hasVaults,
        },
        {
          path: 'redirect',
          name: 'redirect',
          component: () => import('./pages/RedirectPage.vue'),
          props: ({ query }) => ({ settingsTab: query.settingsTab }),
        },
        // An address that somebody has copied on a phone.
        ...(isMobile
          ? []
          : [
              { path: 'mobile/documents/:pageId', component: () => import('./pages/RedirectPage.vue'), props: true },
              { path: 'mobile/:path(.*)*', redirect: '/' },
            ]),
      ],
    },
    {
      path: '/auth',
      name: 'auth',
      component: AuthLayout,
      children: [{ path: '/upgrade', component: () => import('./pages/UpgradePage.vue') }],
    },
    { path: '/error', name: 'error', component: ErrorPage },
    { path: '/:path(.*)*', name: 'not-found', component: () => import('./pages/NotFoundPage.vue') },
  ]
}

export function createAppRouter(services: AppServices): Router {
  const router = createRouter({ history: createWebHistory(), routes: createRoutes(services) })
  router.onError(error => {
    console.error('A screen could not be opened', error)
    void router.replace({ name: 'error' })
  })
  // The next start will most likely show the same screen again. By this, its page can draw the right frame before the
  // application is loaded.
  router.afterEach(({ name }) => rememberShownScreen(name === 'index'))
  return router
}
