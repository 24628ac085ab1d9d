import type { Component } from 'vue'
import type { AppServices } from '@/services'
import { SidebarEntityType, TabType, ViewType } from '@/shared/constants'
import type { Folder, View } from '@/shared/records'
import { ProjectIcon, ViewIcon } from '@/entities/icons'
import { useDocumentStore } from '@/store'
import { windowPlaces } from '@/ui/namedScreens'

interface SidebarPlace {
  name: string
  order: number
}
/** A view or project as the sidebar lists it. */
export type SidebarEntity =
  | (View & SidebarPlace & { sidebarEntityType: typeof SidebarEntityType.VIEW })
  | (Folder & SidebarPlace & { sidebarEntityType: typeof SidebarEntityType.PROJECT })

const DEFAULT_COLOR = '#626F83'

export class SidebarUtils {
  constructor(private readonly services: AppServices) {}

  get sidebarEntities(): SidebarEntity[] {
    const { view, project } = this.services.entities
    return [...view.getDisplayedViews().map(viewEntity), ...project.getProjects().map(projectEntity)].sort(
      (a, b) => a.order - b.order,
    )
  }

  /** Below everything that is there. */
  getNewSidebarOrder(): number {
    const last = this.sidebarEntities.at(-1)
    return last ? last.order + 1 : 0
  }

  /** Counted from 2, since the sidebar's own entries come first. */
  indexOfEntity(id: string): number {
    return this.sidebarEntities.findIndex(entity => entity.id === id) + 2
  }

  getEntityName(entity: SidebarEntity): string {
    return isView(entity) ? this.services.entities.view.getViewName(entity.id) : entity.name
  }

  entityActive(id: string): boolean {
    return this.services.utils.navigation.activeTabEntityId === id
  }

  getEntityColor(entity: SidebarEntity): string {
    const { view, project } = this.services.entities
    const color = isView(entity) ? view.getViewColor(entity.id) : project.getProjectColor(entity.id)
    return color || DEFAULT_COLOR
  }

  getEntityIcon(entity: SidebarEntity): Component {
    return isView(entity) ? ViewIcon : ProjectIcon
  }

  /** The emoji that a view of the user's own shows in place of an icon. */
  showSmallIcon(entity: SidebarEntity): string | false {
    return (isView(entity) && this.services.entities.view.isCustomView(entity.id) && entity.emoji) || false
  }

  /** Whether the entry shows how many pages it holds. */
  showData(entity: SidebarEntity): boolean {
    if (!isView(entity)) return true
    return entity.type !== ViewType.ARCHIVE && !this.services.entities.view.editingView(entity.id)
  }

  /** Undefined until all pages are here. */
  sidebarCount(entity: SidebarEntity): number | undefined {
    if (!useDocumentStore().isLoaded) return undefined
    const { view, project } = this.services.entities
    return isView(entity) ? view.getSidebarCount(entity.id) : project.getSidebarCount(entity.id)
  }

  getEntityTabType(entity: SidebarEntity): TabType {
    return isView(entity) ? TabType.VIEW : TabType.PROJECT
  }

  openEntityContextMenu(entity: SidebarEntity, event: MouseEvent, onClose: () => void): void {
    const { contextMenu, tabs } = this.services
    const tab = tabs.createNewTabObject(entity.id, this.getEntityTabType(entity))
    const bind = { tab, invokeFrom: 'sidebar', viewId: entity.id, id: entity.id }
    void contextMenu.show(event, { component: windowPlaces[`${entity.sidebarEntityType}Menu`], bind, onClose })
  }

  getMobileEntityLink(entity: SidebarEntity): string {
    return `/mobile/${entity.sidebarEntityType}/${entity.id}`
  }
}

function isView(entity: SidebarEntity): entity is Extract<SidebarEntity, { sidebarEntityType: 'view' }> {
  return entity.sidebarEntityType === SidebarEntityType.VIEW
}

function viewEntity(view: View): SidebarEntity {
  return { ...view, name: view.name || 'Untitled View', sidebarEntityType: SidebarEntityType.VIEW }
}

function projectEntity(project: Folder): SidebarEntity {
  const order = Number(project.properties?.order ?? 0) || 0
  return { ...project, order, name: project.name || 'Untitled Project', sidebarEntityType: SidebarEntityType.PROJECT }
}
