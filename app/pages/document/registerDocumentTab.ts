import type { Component } from 'vue'
import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { showedVault } from '@/shell/showedVault'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import { preloadComponent, resolveComponent } from '@/ui/shownComponent'

/** Loaded together with the tab, since whoever opens a new page begins with typing its title. */
let titleEditor: Component | null = null
let pageProperties: Component | null = null

const loadPagePanel = () => import('../panel/PagePanel.vue')

async function loadEntityTab(): Promise<Component> {
  const { EntityTab, PageProperties, TitleEditorWrapper } = await import('./documentTab')
  titleEditor = TitleEditorWrapper
  pageProperties = PageProperties
  return EntityTab
}

/** The editor is large: the window's frame is shown without it, and has it before anybody can open a page. */
export function registerDocumentTab({ readiness, utils }: AppServices): void {
  addEntityComponents(TabType.DOCUMENT, {
    tab: () => resolveComponent(loadEntityTab),
    title: () => titleEditor,
    panel: () => resolveComponent(loadPagePanel),
    extendedProperties: () => pageProperties,
    editorPlaceholder: () => "Type '/' for commands",
  })
  if (utils.isMobile) return
  // A window that showed a vault last time will show a page: the editor comes while the database opens.
  if (showedVault()) void preloadComponent(loadEntityTab)
  else readiness.onAppReady(() => requestIdleCallback(() => void preloadComponent(loadEntityTab), { timeout: 1000 }))
}
