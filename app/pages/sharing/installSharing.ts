import type { AppServices } from '@/services'
import { namedModals } from '@/ui/namedScreens'

/** Publishing, and the screens at which anybody reads what was published. */
export function installSharing({ config, router }: AppServices): void {
  namedModals.SharePageModal = () => import('./SharePageModal.vue')
  if (config.platform !== 'web') return

  const forAnybody = { meta: { needsNoVault: true, opensVaultItself: true }, props: true }
  router.addRoute('auth', {
    ...forAnybody,
    path: '/sharing/:id',
    alias: '/d/:id',
    name: 'sharing-id',
    component: () => import('./SharedPage.vue'),
  })
  router.addRoute('auth', {
    ...forAnybody,
    path: '/p/:id',
    name: 'sharing-folder',
    component: () => import('./SharedFolder.vue'),
  })
}
