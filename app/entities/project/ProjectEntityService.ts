import { FolderType, GroupingOptions, SortingOptions } from '@/shared/constants'
import { isProjectRecord } from '@/shared/recordKinds'
import type { Document, Folder, ViewOptions } from '@/shared/records'
import { useFolderStore } from '@/store'
import type { AppServices } from '@/services'

const DEFAULT_COLOR = '#626F83'

const defaultViewOptions: ViewOptions = {
  groupBy: GroupingOptions.PAGE_STATUS,
  sortBy: SortingOptions.MANUAL,
  sortDirection: 'desc',
  collapsed: {},
  showTasks: false,
  hideCompletedTasks: false,
  selectedDisplayProperties: ['icon', 'updated'],
}

/** Folders of type "project": they stand in the sidebar and list their pages like a view. */
export class ProjectEntityService {
  constructor(private readonly context: AppServices) {}

  byId(id: string): Folder | null {
    const folder = useFolderStore().byId(id)
    return isProjectRecord(folder) ? folder : null
  }

  getProjects(): readonly Folder[] {
    return useFolderStore().projects
  }

  getName(id: string): string {
    return this.context.entities.folder.getName(id)
  }

  /** The pages of the project and of the folders inside it. */
  getProjectPages(id: string): Document[] {
    const folderIds = [
      id,
      ...useFolderStore()
        .folderChildren(id)
        .map(folder => folder.id),
    ]
    return folderIds
      .flatMap(folderId => this.context.entities.page.byFolderId(folderId))
      .filter(page => !page.archived && !page.template)
  }

  /** How the pages of a project are listed. Other folders have such options too, since they can be opened as lists. */
  getProjectViewOptions(id: string): ViewOptions {
    const stored = useFolderStore().byId(id)?.properties?.viewOptions as ViewOptions | undefined
    return { ...defaultViewOptions, ...stored }
  }

  getSidebarCount(id: string): number {
    return this.getProjectPages(id).length
  }

  getProjectColor(id: string): string {
    const color = this.byId(id)?.properties?.color
    return typeof color === 'string' && color ? color : DEFAULT_COLOR
  }

  newProject(): Promise<string> {
    const order = this.context.utils.sidebar.getNewSidebarOrder()
    const type = FolderType.PROJECT
    // The properties are also written into the folder on disk. By them it is known as a project when it is imported
    // anew.
    return this.context.entities.folder.newFolder({ type, properties: { type, order } })
  }

  updateBatch(projects: (Partial<Folder> & { id: string })[]): Promise<void> {
    return useFolderStore().updateBatch(projects)
  }
}
