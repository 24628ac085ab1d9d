import { watch } from 'vue'
import type { AppServices } from '@/services'
import { useAuthStore } from '@/store'
import type { ComponentLoader } from '@/ui/shownComponent'
import { namedModals } from '@/ui/namedScreens'
import { askToSignIn } from '@/utilities/askToSignIn'

declare module '@/ui/namedScreens' {
  interface NamedModals {
    /** The ways to sign in. `askToSignIn` shows it. */
    LogInModal: ComponentLoader
  }
}

/** Signing in, and what follows from being signed in. */
export function installAccount(services: AppServices): void {
  const { cloudService, events, router, tracking } = services
  namedModals.LogInModal = () => import('./LogInModal.vue')
  if (!cloudService.isOffered) return

  // Both lie outside of the first steps, which people with a vault never see.
  router.addRoute({
    path: '/auth/validate',
    name: 'auth-validate',
    meta: { needsNoVault: true },
    children: [],
    beforeEnter: async (to, from) => (await import('./validateSignIn')).validateSignIn(services, to, from),
  })
  router.addRoute('auth', {
    path: 'reset',
    name: 'auth-reset-index',
    meta: { needsNoVault: true },
    component: () => import('./ResetPassword.vue'),
  })

  const validate = (query: unknown) => void router.push(`/auth/validate?${String(query)}`)
  window.hostBridge?.on('login', validate)
  window.hostBridge?.on('received-link', (action, query) => action === 'login' && validate(query))

  // The stores are there when the window has been put together.
  queueMicrotask(() => {
    const auth = useAuthStore()
    events.on('auth:expired', () => void auth.endSession())
    watch(
      () => auth.user?.id ?? null,
      id => (tracking.defaultProperties.user_id = id),
    )
    watch(
      // Not over a published page or the reset of the password.
      () =>
        auth.isSessionOver &&
        router.currentRoute.value.name !== undefined &&
        !router.currentRoute.value.meta.needsNoVault,
      mustAsk => mustAsk && askToSignIn(services),
    )
  })
}
