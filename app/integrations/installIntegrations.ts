import { namedModals, windowPlaces } from '@/ui/namedScreens'
import { installGithub } from './github/installGithub'

/** Connected accounts, and what the window shows of them. */
export function installIntegrations(): void {
  namedModals.ConnectConsentModal = () => import('./connect/ConnectConsentModal.vue')
  namedModals.EntityClipModal = () => import('./clip/EntityClipModal.vue')
  windowPlaces.urlClipPill = () => import('@/pages/links/UrlClipPill.vue')
  windowPlaces.urlClip = () => import('./clip/UrlClip.vue')
  installGithub()
}
