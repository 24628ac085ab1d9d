import type { NavigationGuard } from 'vue-router'
import type { AppServices } from '@/services'
import { useAuthStore, useVaultStore } from '@/store'
import { installAccount } from './account/installAccount'
import AuthLocalIndex from './pages/AuthLocalIndex.vue'
import LoginWelcomePage from './pages/LoginWelcomePage.vue'
import { createStarterPages } from './starterPages'

/** The way to a first vault. */
export function installOnboarding(services: AppServices): void {
  const { router } = services
  services.starterPages = createStarterPages(services.config.helpAddresses)
  router.addRoute('auth', {
    path: '',
    name: 'auth-index',
    component: AuthLocalIndex,
    beforeEnter: createEntrance(services),
    children: [
      { path: 'login', name: 'auth-index-login', component: LoginWelcomePage },
      { path: 'vault', name: 'auth-index-vault', component: () => import('./pages/VaultSetUpPage.vue') },
      { path: 'vault-setup', name: 'auth-index-vault-setup', component: () => import('./pages/VaultNamePage.vue') },
      {
        path: 'cloud',
        name: 'auth-index-cloud',
        meta: { opensVaultItself: true },
        component: () => import('./pages/CloudChoicePage.vue'),
      },
      {
        path: 'integrations',
        name: 'auth-index-integrations',
        meta: { opensVaultItself: true },
        component: () => import('./pages/IntegrationsOnboardingPage.vue'),
      },
    ],
  })
  router.addRoute('auth', { path: '/no-vault', component: () => import('./pages/NoVaultPage.vue') })
  installAccount(services)
}

/** Decides on the first step, and whether there is need for any. Between the steps nothing is asked again. */
function createEntrance({ serviceRegistry }: AppServices): NavigationGuard {
  return async to => {
    await serviceRegistry.waitForEssentialServices()
    await useVaultStore().whenListed()
    if (useVaultStore().list.length > 0) return to.query.onboarding ? true : '/'

    const name = String(to.name)
    if (!useAuthStore().loggedIn) return name === 'auth-index-login' || '/auth/login'
    if (['auth-index-vault', 'auth-index-vault-setup'].includes(name)) return true
    return useVaultStore().routeWithoutVault()
  }
}
