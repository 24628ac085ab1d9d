/*
 * Registers the GitHub screens under the types and names by which the rest of the window finds
 * them: the tab, the panel for items, the modals and the smaller places. No component is loaded by
 * this, since each entry is a function around a dynamic import that runs when it is called. It has
 * to run before one of these entries is looked up.
 */
import { TabType } from '@/shared/constants'
import { GithubIntegrationDataType } from '@/shared/github'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import { resolveComponent } from '@/ui/shownComponent'
import { newGithubTabData } from './tab/GithubTabData'

const loadTab = () => import('./tab/GithubAppTab.vue')
/**
 * Issues and pull requests share this one loader, so `resolveComponent` is given the same function
 * for both.
 */
const loadPanel = () => import('./view/GithubPanel.vue')

/** What the window shows of GitHub. */
export function installGithub(): void {
  addEntityComponents(TabType.GITHUB_APP, { tab: () => resolveComponent(loadTab) })
  for (const type of [GithubIntegrationDataType.ISSUE, GithubIntegrationDataType.PR]) {
    addEntityComponents(type, {
      panel: () => resolveComponent(loadPanel),
      newTabConfig: () => ({ ...newGithubTabData() }),
    })
  }
  namedModals.GithubItemModal = () => import('./view/GithubItemModal.vue')
  namedModals.GithubRepositorySelectorModal = () => import('./repositories/GithubRepositorySelectorModal.vue')
  namedModals.DeleteGithubIntegrationModal = () => import('./account/DeleteGithubIntegrationModal.vue')
  windowPlaces.githubAppMenu = () => import('./account/GithubTabContextMenu.vue')
  windowPlaces.githubClip = () => import('./pills/GithubClip.vue')
  // `getClipComponent` builds this name from the tracker, 'github' plus 'ClipPill', so the two
  // must change together.
  windowPlaces.githubClipPill = () => import('./pills/GithubClipPill.vue')
  windowPlaces.githubEntityLink = () => import('./pills/GithubEntityLink.vue')
  windowPlaces.githubPreview = () => import('./pills/GithubEntityPreview.vue')
}
