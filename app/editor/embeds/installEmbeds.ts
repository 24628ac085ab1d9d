import { namedModals } from '@/ui/namedScreens'

export function installEmbeds(): void {
  namedModals.ImageModal = () => import('./image/ImageModal.vue')
}
