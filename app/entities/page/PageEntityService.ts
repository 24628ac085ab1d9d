import { withScheme } from '@/shared/addresses'
import { isEqual, upperFirst } from 'lodash-es'
import type { PageStatus } from '@/shared/constants'
import { toDailyDocTitle } from '@/shared/dates'
import { renameLabel } from '@/shared/pageHtml/patterns'
import type { Document, Task } from '@/shared/records'
import { readRecurringExceptions } from '@/shared/recurringExceptions'
import { renameHeaderLabel } from '@/shared/vaultFolder/headerLabels'
import { useIntegrationDataStore, useTasksStore, useVaultStore, type NewPage } from '@/store'
import type { TrackingAction } from '@/tracking'
import { PageContentService, type PageFields } from './PageContentService'
import { isWebAddress } from './pageAddresses'
import { titleOfPage } from './plainPageWords'
import { exceptionsWith, exceptionsWithout, occurrencesFromExceptions } from './recurringExceptions'

/** Everything that is done with pages outside their editor. */
export class PageEntityService extends PageContentService {
  protected override readonly dbTable = 'documents'

  newPage(id: string): NewPage {
    const now = new Date().toISOString()
    return {
      id,
      vaultId: useVaultStore().activeVaultId ?? '',
      title: '',
      content: '',
      archived: false,
      pinned: false,
      pinOrder: 0,
      order: 0,
      projectId: null,
      dailyDoc: null,
      sharingUuid: null,
      createdAt: now,
      updatedAt: now,
    }
  }

  async create(fields: Partial<Document> = {}): Promise<Document> {
    const id = fields.id ?? crypto.randomUUID()
    const { content = '' } = fields
    const page = { ...this.newPage(id), ...fields, id, content, status: 'new' as const, updateId: crypto.randomUUID() }
    await this.store.new(page)
    await this.store.update(page)
    return page
  }

  update(change: PageFields): Promise<void> {
    return this.store.update(change)
  }

  displayTitle(pageOrId: Partial<Document> | string | null | undefined): string {
    return titleOfPage(typeof pageOrId === 'string' ? this.byId(pageOrId) : pageOrId)
  }

  getSortedPages(): readonly Document[] {
    return this.store.sortedDocuments
  }

  byDailyDoc(dayKey: string): Document | null {
    return this.store.byDailyDoc(dayKey)
  }

  byFolderId(folderId: string | null): Document[] {
    return this.store.byFolderId(folderId)
  }

  isPageActive(page: { id: string }): boolean {
    return this.context.utils.navigation.activeDocuments.some(({ id }) => id === page.id)
  }

  updateIcon(pageId: string, icon?: string | null): void {
    void this.update({ id: pageId, icon: icon || '' })
    this.context.tracking.trackEventV2('Page', { action: icon ? 'Update Emoji' : 'Clear Emoji' })
  }

  // Status and order, as changed by dragging in lists

  changeStatus(page: { id: string }, pageStatus: PageStatus | null): void {
    void this.saveToStore({ id: page.id, pageStatus })
    this.trackStatus(page.id, pageStatus)
  }

  setPageListStatus(listKey: string, pageId: string, status: PageStatus | null): void {
    const page = this.byId(pageId)
    if (!page || (page.pageStatus ?? null) === (status ?? null)) return
    this.showStatus(status)
    this.changeStatus(page, status)
    this.trackDrag(listKey, pageId, this.context.tracking.resolveActionFromPageStatus(status))
  }

  setPageListOrder(listKey: string, pageId: string, order: number | null | undefined): void {
    const page = this.byId(pageId)
    if (!page || !order) return
    this.trackDrag(listKey, pageId, 'Change Order')
    void this.saveToStore({ id: pageId, viewOrder: { ...page.viewOrder, [listKey]: order } })
  }

  /** For pages that nobody has moved: the order is no news about them, and they keep the time of their last change. */
  keepPageListOrder(listKey: string, pageId: string, order: number): void {
    const viewOrder = { ...this.byId(pageId)?.viewOrder, [listKey]: order }
    void this.store.update({ id: pageId, viewOrder, meta: { omitUpdate: true } })
  }

  setViewOrder(listKey: string, pageId: string, order: number | null, status: PageStatus | null): void {
    const page = this.byId(pageId)
    if (!page) return
    if (order === null) return this.setPageListStatus(listKey, pageId, status)

    if ((page.pageStatus ?? null) !== (status ?? null)) {
      this.showStatus(status)
      this.trackStatus(pageId, status)
      this.trackDrag(listKey, pageId, this.context.tracking.resolveActionFromPageStatus(status))
    }
    this.trackDrag(listKey, pageId, 'Change Order')
    void this.saveToStore({ id: pageId, pageStatus: status, viewOrder: { ...page.viewOrder, [listKey]: order } })
  }

  // Clips: the issue or address that a page is about

  findByClipId(clip: string): Document | null {
    return this.store.byClip(clip)
  }

  /**
   * For callers that make a page if there is none. In a large vault this waits until all pages are there: the one they
   * look for may be among the last.
   */
  async whenFoundByClipId(clip: string): Promise<Document | null> {
    if (!this.findByClipId(clip)) await this.store.whenRead()
    return this.findByClipId(clip)
  }

  async clipPage(pageId: string, clip: string): Promise<void> {
    await this.saveToStore({ id: pageId, clip })
    const type = clip ? clip.split('/')[0] : 'unknown'
    this.context.tracking.trackEvent('document', { action: 'add-clip', type, entity_id: pageId })
  }

  async removeClip(pageId: string): Promise<void> {
    await this.saveToStore({ id: pageId, clip: null })
    this.context.tracking.trackEvent('document', { action: 'remove-clip', entity_id: pageId })
  }

  async replaceClip(holderId: string, receiverId: string, clip: string): Promise<void> {
    await this.removeClip(holderId)
    await this.clipPage(receiverId, clip)
  }

  hasClip(page: Partial<Document> | null | undefined): boolean {
    const clip = page?.clip
    return Boolean(clip) && (Boolean(useIntegrationDataStore().byId(clip!)) || this.isValidUrl(clip!))
  }

  isValidUrl(text: string): boolean {
    return isWebAddress(text)
  }

  openClippedUrl(address: string): void {
    this.context.utils.navigation.openExternalLink(/^mailto:/i.test(address) ? address : withScheme(address))
  }

  // Content that is changed from outside the editor

  /** Fresh ids for the tasks of copied content: a task belongs to one page. */
  prepareTemplate(content: string): string {
    return content.replace(
      /<div data-type=["']taskItemContent["'] id=["'].+?["']/g,
      () => `<div data-type="taskItemContent" id="${crypto.randomUUID()}"`,
    )
  }

  /**
   * Writes a changed task into its page. If an editor has the page open, the editor changes the task itself, since it
   * may hold text that is not saved yet.
   */
  async writeTaskToPage(page: Pick<Document, 'id' | 'content'>, task: Task): Promise<void> {
    const { entities, events } = this.context
    const inEditor = `editor:${page.id}:update-task` as const
    if (events.isHeard(inEditor)) {
      events.emit(inEditor, entities.task.toNodeAttributes(task))
      return
    }
    void this.store.flush(page.id)
    const content = this.byId(page.id)?.content ?? (await this.store.textOf(page.id))
    if (content === null) return
    const element = entities.task.createFromProperties(task).replace('</li>', '')
    const written = content.replace(entities.task.taskRegex(task), () => element)
    if (written !== content) await this.update({ id: page.id, content: written, updateId: crypto.randomUUID() })
  }

  /**
   * Gives a label another name in the page's text outside code and in the header of its file, or takes it out. That does
   * not count as an edit.
   */
  async updateLabel(pageId: string, oldLabel: string, newLabel: string | null = null): Promise<void> {
    const meta = { omitUpdate: true }
    await this.store.textOf(pageId)
    void this.store.flush(pageId)
    const { content, yamlHeader } = this.byId(pageId) ?? {}
    const renamedHeader = renameHeaderLabel(yamlHeader, oldLabel, newLabel)
    if (renamedHeader !== yamlHeader) await this.store.update({ id: pageId, yamlHeader: renamedHeader, meta })
    if (!content) return

    const renamed = renameLabel(content, oldLabel, newLabel)
    if (renamed === content) return
    await this.store.update({ id: pageId, content: renamed, updateId: crypto.randomUUID(), meta })
  }

  async restoreFromVersion(pageId: string, versionId: string): Promise<void> {
    const { entities, tracking } = this.context
    if (!this.byId(pageId)) return
    const version = await entities.version.byId(versionId)
    if (!version) return
    await this.store.flush(pageId)
    await entities.version.createVersionFromPage(pageId)
    // If the page had no icon then, the version does not name one, and a save keeps every field that it does not name.
    // So what is missing is set to null.
    const { content, title, icon = null, pageStatus = null } = version.content
    const restored = { content: content || '<p></p>', title, icon, pageStatus }
    await this.saveToStore({ id: pageId, ...restored, updateId: crypto.randomUUID() })
    tracking.trackEventV2('Version History', { action: 'Restore', entityId: pageId })
  }

  /** Deletes a page with its tasks, except those that another page has too. Answers whether it is gone. */
  deletePage(pageId: string): Promise<boolean> {
    this.context.tracking.trackEvent('document', { action: 'delete', entity_id: pageId })
    return this.store.delete(pageId)
  }

  // Single occurrences of repeating tasks

  /**
   * Writes on the page of its day that an occurrence was completed or cancelled. A day without a page gets one;
   * otherwise the task would be open again after the next start.
   */
  async updateRecurringException(occurrence: Task): Promise<void> {
    const [parentId, day] = occurrence.id.split('__')
    if (!parentId || !day) return
    // In a large vault the day's page may be on its way.
    if (!this.store.isRead) await this.store.whenRead()
    const written = readRecurringExceptions(this.byDailyDoc(day) ?? {})
    const recurringExceptions = exceptionsWith(written, occurrence, parentId)
    if (isEqual(recurringExceptions, written)) return

    this.store.dailyDoc({ dailyDoc: day, title: toDailyDocTitle(day) })
    const page = this.byDailyDoc(day)
    if (page) await this.saveToStore({ id: page.id, properties: { ...page.properties, recurringExceptions } })
  }

  removeFromExceptions(occurrences: readonly Task[]): void {
    for (const { id } of occurrences) {
      const [parentId, day] = id.split('__')
      const page = parentId && day ? this.byDailyDoc(day) : null
      if (!parentId || !page?.properties?.recurringExceptions) continue
      const recurringExceptions = exceptionsWithout(readRecurringExceptions(page), parentId)
      void this.saveToStore({ id: page.id, properties: { ...page.properties, recurringExceptions } })
    }
  }

  createRecurringExceptions(page: Partial<Document>): Task[] {
    return occurrencesFromExceptions(this.context, page)
  }

  /**
   * Drops what a day's page said of single occurrences, before the page is read again. Otherwise a tick that was taken
   * back on another device would stay here.
   */
  forgetExceptions(page: Document | null): void {
    const former = this.createRecurringExceptions(page ?? {})
    if (former.length) useTasksStore().mutations.delete(former.map(({ id }) => id))
  }

  private showStatus(status: PageStatus | null): void {
    this.context.utils.showMiscNotification(`Status set to ${status ? upperFirst(status) : 'No Status'}`)
  }

  private trackStatus(pageId: string, pageStatus: PageStatus | null): void {
    this.context.tracking.trackEvent('document', { action: 'change-status', pageStatus, entity_id: pageId })
  }

  private trackDrag(listKey: string, entityId: string, action: TrackingAction): void {
    const source = this.context.tracking.resolveSourceFromViewOrProject(listKey)
    this.context.tracking.trackEventV2('Page', { action, source, sourceMeta: 'Drag', entityId })
  }
}
