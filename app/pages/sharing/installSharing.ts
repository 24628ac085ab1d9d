import type { AppServices } from '@/services'
import { namedModals } from '@/ui/namedScreens'

export function installSharing({ config, router }: AppServices): void {
  namedModals.SharePageModal = () => import('./SharePageModal.vue')
  if (config.platform !== 'web') return
  router.addRoute('auth', {
    path: '/sharing/:id',
    name: 'sharing-id',
    component: () => import('./SharedPage.vue'),
    meta: { needsNoVault: true, opensVaultItself: true },
    props: true,
  })
}
