import { merge } from 'lodash-es'
import { FolderType, TabType } from '@/shared/constants'
import { settleSharing, type SharingChange } from '@/shared/publication'
import type { Document, Folder, Tab, ViewRule } from '@/shared/records'
import { useDocumentStore, useFolderStore, useSidebarStore, type FolderTreeEntry } from '@/store'
import { namedModals } from '@/ui/namedScreens'
import { EntityController } from '../EntityController'
import { whenAllPagesAreHere } from '../whenAllPagesAreHere'

const unnamed: Record<FolderType, string> = {
  [FolderType.FOLDER]: 'New Folder',
  [FolderType.PROJECT]: 'New Project',
}

export class FolderEntityService extends EntityController<Folder> {
  protected override readonly dbTable = 'projects'

  protected get store() {
    return useFolderStore()
  }

  getFolders(): readonly Folder[] {
    return this.store.folders
  }

  getFlatTree(): readonly FolderTreeEntry[] {
    return this.store.flatTree
  }

  byParentId(id: string | null): Folder[] {
    return this.store.byParentId(id)
  }

  /** Everything inside, at any depth. */
  getChildren(id: string): Folder[] {
    return this.store.folderChildren(id)
  }

  /** Null while others may still come: a folder that looks empty during an import can be full. */
  contentsOf(id: string): { folders: Folder[]; pages: Document[] } | null {
    if (!useDocumentStore().isLoaded || !this.store.isLoaded) return null
    const folders = this.getChildren(id)
    const { page } = this.context.entities
    return { folders, pages: [id, ...folders.map(folder => folder.id)].flatMap(folder => page.byFolderId(folder)) }
  }

  getParents(id: string): Folder[] {
    return this.store.folderParents(id)
  }

  getBreadcrumbs(id: string): string {
    return this.store.breadcrumbsById(id)
  }

  /** For what comes last in a folder. */
  nextOrder(id: string | null): number {
    return useSidebarStore().nextOrder(id)
  }

  getIcon(id: string): string | null {
    return this.byId(id)?.icon ?? null
  }

  getName(id: string): string {
    const folder = this.byId(id)
    return folder?.name || (folder && unnamed[folder.type]) || 'Untitled'
  }

  /** The folder that the active tab belongs to: where a new page would be expected. */
  getActiveFolder(): Folder | null {
    const tab = this.context.tabs.activeTab()
    if (!tab) return null

    const { entities } = this.context
    if (tab.type === TabType.PROJECT) return this.byId(tab.entityId)
    if (tab.type === TabType.DOCUMENT) {
      const folderId = entities.page.byId(tab.entityId)?.projectId
      return folderId ? this.byId(folderId) : null
    }
    if (tab.type === TabType.VIEW && entities.view.getViewById(tab.entityId)) return this.filteredFolder(tab)
    return null
  }

  async newFolder(fields: Partial<Folder> = {}): Promise<string> {
    const id = fields.id ?? crypto.randomUUID()
    await this.store.update({
      id,
      name: '',
      status: 'new',
      type: FolderType.FOLDER,
      view: 'cards',
      sharingUuid: null,
      parentId: null,
      order: useSidebarStore().nextOrder(fields.parentId ?? null),
      ...fields,
    })
    return id
  }

  update(change: Partial<Folder> & { id: string }): Promise<void> {
    return this.store.update(change)
  }

  updateBatch(changes: (Partial<Folder> & { id: string })[]): Promise<void> {
    return this.store.updateBatch(changes)
  }

  archive(id: string): Promise<void> {
    return this.store.archive(id)
  }

  /** Asks first when there is something inside. */
  archiveFolder(id: string): Promise<void> {
    return this.removeOrAsk(id, 'Archive')
  }

  deleteFolder(id: string): Promise<void> {
    return this.removeOrAsk(id, 'Delete')
  }

  toggleExpanded(id: string, expanded: boolean): Promise<void> {
    return this.update({ id, expanded })
  }

  /** What is inside can then be seen in the sidebar. */
  async unfold(folder: Folder): Promise<void> {
    const closed = [...this.getParents(folder.id), folder].filter(({ expanded }) => !expanded)
    await this.updateBatch(closed.map(({ id }) => ({ id, expanded: true })))
  }

  /** Every folder and page inside has an address of its own, so that one can be withdrawn alone. */
  async toggleSharing(id: string, share: boolean): Promise<void> {
    const { entities, tracking } = this.context
    // A page that is still on its way here would be passed over, and stay public or private.
    await whenAllPagesAreHere(this.context)
    const folders: SharingChange[] = []
    const pages: SharingChange[] = []
    const change = (folder: Pick<Folder, 'id' | 'sharingUuid'>, sharingUuid: string | null) => {
      const around = { address: sharingUuid, wasPublic: Boolean(folder.sharingUuid) }
      pages.push(...entities.page.byFolderId(folder.id).flatMap(page => settleSharing(page, around) ?? []))
      for (const inner of this.byParentId(folder.id)) {
        const settled = settleSharing(inner, around)
        if (settled) folders.push(settled)
        change(inner, { ...inner, ...settled }.sharingUuid ?? null)
      }
    }
    const folder = this.byId(id)
    const sharingUuid = share ? folder?.sharingUuid || crypto.randomUUID() : null
    change({ id, sharingUuid: folder?.sharingUuid }, sharingUuid)

    await Promise.all([
      ...[{ id, sharingUuid }, ...folders].map(folder => this.update(folder)),
      ...pages.map(page => entities.page.update(page)),
    ])
    tracking.trackEventV2('Sharing', { action: share ? 'Share Folder' : 'Unshare Folder', entityId: id })
    tracking.trackEvent('folder', { action: share ? 'share' : 'unshare', entity_id: id })
  }

  updateIcon(id: string, icon: string | undefined): void {
    const folder = this.byId(id)
    if (!folder) return
    const properties = merge({}, folder.properties, { icon })
    void this.update({ id, icon: icon ?? '', properties })
    const type = folder.type === FolderType.FOLDER ? 'Folder' : 'Project'
    this.context.tracking.trackEventV2(type, { action: icon ? 'Update Emoji' : 'Clear Emoji' })
  }

  private async removeOrAsk(id: string, action: 'Archive' | 'Delete'): Promise<void> {
    if (!id || !this.byId(id)) return
    const { modalStack, tracking } = this.context
    const inside = this.contentsOf(id)
    if (!inside || inside.folders.length + inside.pages.length > 0) {
      const component = action === 'Archive' ? namedModals.FolderArchiveModal : namedModals.FolderDeleteModal
      return modalStack.show({ component, bind: { id, type: 'folder' } })
    }
    await (action === 'Archive' ? this.archive(id) : this.delete(id))
    tracking.trackEventV2('Folder', { action, entityId: id })
  }

  private filteredFolder(tab: Tab): Folder | null {
    const rules = (tab.data.filterDefinition ?? []) as ViewRule[]
    const rule = rules.find(({ property }) => property === 'projectId')
    if (rule?.operation !== 'overlap' || !Array.isArray(rule.value) || rule.value.length !== 1) return null
    return this.byId(String(rule.value[0]))
  }
}
