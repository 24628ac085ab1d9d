import type { RouteRecordRaw } from 'vue-router'
import type { AppServices } from '@/services'
import { ViewType } from '@/shared/constants'
import { createHasVaults } from '@/shell/hasVaults'
import AuthLayout from '@/shell/layout/AuthLayout.vue'
import MobileAuthLogin from './auth/MobileAuthLogin.vue'
import MobileFolder from './folder/MobileFolder.vue'
import MobileInfo from './info/MobileInfo.vue'
import MobileLayout from './layout/MobileLayout.vue'
import MobileProject from './lists/MobileProject.vue'
import MobileView from './lists/MobileView.vue'
import MobileOverview from './myDay/MobileOverview.vue'
import MobileDocumentPage from './page/MobileDocumentPage.vue'
import MobileSettingsList from './settings/MobileSettingsList.vue'
import { settingsScreens } from './settings/settingsScreens'
import MobileSidebarPage from './sidebar/MobileSidebarPage.vue'

export function mobileRoutes(services: AppServices): RouteRecordRaw[] {
  const screens: RouteRecordRaw[] = [
    { path: '', name: 'mobile', component: MobileOverview },
    { path: 'sidebar', name: 'mobile-sidebar', component: MobileSidebarPage },
    { path: 'documents', name: 'mobile-documents', component: MobileView, props: { id: ViewType.ALL_PAGES } },
    newPage('new'),
    newPage('new_template', { template: 'true' }),
    { path: 'documents/:id', name: 'mobile-documents-id', component: MobileDocumentPage, props: true },
    { path: 'folder/:id', name: 'mobile-folder-id', component: MobileFolder, props: true },
    { path: 'info/:id', name: 'mobile-info-id', component: MobileInfo, props: true },
    { path: 'view/:id', name: 'mobile-view-id', component: MobileView, props: true },
    { path: 'project/:id', name: 'mobile-project-id', component: MobileProject, props: true },
    { path: 'preferences', name: 'mobile-preferences', component: MobileSettingsList },
    ...settingsScreens.map(({ id, component }) => ({
      path: `preferences/${id}`,
      name: `mobile-preferences-${id}`,
      component,
    })),
  ]
  const signIn = ['login', 'reset'].map(tab => ({ path: tab, name: `mobile-auth-${tab}`, component: MobileAuthLogin }))

  return [
    { path: '/mobile', component: MobileLayout, beforeEnter: createHasVaults(services), children: screens },
    { path: '/mobile/auth', component: AuthLayout, meta: { needsNoVault: true }, children: signIn },
  ]
}

/** An address that gives a new page its id. The screen of a page then makes it, until it is stored. */
function newPage(name: string, given = {}): RouteRecordRaw {
  return {
    path: `documents/${name}`,
    redirect: ({ query }) => ({
      path: `/mobile/documents/${crypto.randomUUID()}`,
      query: { ...query, ...given, new: 'true' },
    }),
  }
}
