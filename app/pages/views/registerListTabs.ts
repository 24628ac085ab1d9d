import { TabType } from '@/shared/constants'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import ProjectTab from './ProjectTab.vue'
import ViewTab from './ViewTab.vue'

/** The tabs that list pages. They are opened as often as pages are, so their code is there from the start. */
export function registerListTabs(): void {
  addEntityComponents(TabType.VIEW, { tab: () => ViewTab })
  addEntityComponents(TabType.PROJECT, { tab: () => ProjectTab })
}
