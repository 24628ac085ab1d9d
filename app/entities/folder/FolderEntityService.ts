import { merge } from 'lodash-es'
import { FolderType, TabType } from '@/shared/constants'
import { canBePublic, publicationOf } from '@/shared/publication'
import type { Document, Folder, Tab, ViewRule } from '@/shared/records'
import { useDocumentStore, useFolderStore, useSidebarStore, type FolderTreeEntry } from '@/store'
import { namedModals } from '@/ui/namedScreens'
import { EntityController } from '../EntityController'
import { whenAllPagesAreHere } from '../whenAllPagesAreHere'

interface Contents {
  folders: Folder[]
  pages: Document[]
}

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
  contentsOf(id: string): Contents | null {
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
      sharingUuid: this.addressForNew(fields.parentId),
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

  isShared(id: string | null | undefined): boolean {
    return publicationOf(this.byId(id ?? '') ?? {}) !== null
  }

  /** For an empty page or folder that somebody makes in this one. In a shared folder it is public, which they are told. */
  addressForNew(folderId: string | null | undefined): string | null {
    if (!this.isShared(folderId)) return null
    this.context.utils.showMiscNotification("Anybody with the folder's address can read this")
    return crypto.randomUUID()
  }

  /** Whoever moves a public page or folder out of a shared folder could take it for private. */
  tellIfStillPublic(moved: Document | Folder, targetId: string | null | undefined): void {
    const isPage = 'title' in moved
    const leaves = targetId !== undefined && this.isShared(isPage ? moved.projectId : moved.parentId)
    if (!leaves || this.isShared(targetId) || !publicationOf(moved)) return

    const { entities, utils } = this.context
    const unpublish = () =>
      isPage ? entities.page.update({ id: moved.id, sharingUuid: null }) : this.toggleSharing(moved.id, false)
    utils.showMiscNotification(`Anybody with its address can still read this ${isPage ? 'page' : 'folder'}`, {
      action: 'redirect',
      actionText: 'Unpublish',
      callback: () => void unpublish(),
    })
  }

  /** The folder itself and what is in it, as far as it could be public and is not. */
  listPrivate(id: string): Contents {
    return this.listWithin(id, record => canBePublic(record) && !record.sharingUuid)
  }

  /** Gives all that is private in a folder now an address of its own, or takes away those that there are. */
  async toggleSharing(id: string, share: boolean): Promise<void> {
    const { entities, tracking } = this.context
    // A page that is still on its way here would be passed over, and stay public or private.
    await whenAllPagesAreHere(this.context)
    const { folders, pages } = share ? this.listPrivate(id) : this.listWithin(id, record => Boolean(record.sharingUuid))
    const change = (record: { id: string }) => ({ id: record.id, sharingUuid: share ? crypto.randomUUID() : null })
    await Promise.all([this.updateBatch(folders.map(change)), ...pages.map(page => entities.page.update(change(page)))])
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

  private listWithin(id: string, isListed: (record: Folder | Document) => boolean): Contents {
    const folders = [this.byId(id), ...this.getChildren(id)].filter(folder => folder !== null)
    const pages = folders.flatMap(folder => this.context.entities.page.byFolderId(folder.id))
    return { folders: folders.filter(isListed), pages: pages.filter(isListed) }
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
