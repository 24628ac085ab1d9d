/*
 * Runs the installers of the three integrations and registers a few screens beside them. Each
 * screen is a function around import(), so its module is loaded when that function is called. Only
 * Jira's installer takes the services, since it listens for an event.
 */
import type { AppServices } from '@/services'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import { installGithub } from './github/installGithub'
import { installJira } from './jira/installJira'
import { installLinear } from './linear/installLinear'

/** Connected accounts, and what the window shows of them. */
export function installIntegrations(services: AppServices): void {
  installJira(services)
  namedModals.ConnectConsentModal = () => import('./connect/ConnectConsentModal.vue')
  namedModals.EntityClipModal = () => import('./clip/EntityClipModal.vue')
  windowPlaces.urlClipPill = () => import('@/pages/links/UrlClipPill.vue')
  windowPlaces.urlClip = () => import('./clip/UrlClip.vue')
  installGithub()
  installLinear()
}
