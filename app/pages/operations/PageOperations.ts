import { isSameDay } from 'date-fns'
import { computed, type ComputedRef } from 'vue'
import { ORDER_STEP } from '@/entities/view/orderBetween'
import type { AppServices } from '@/services'
import { DatabaseOperation, PageStatus, StatusCategoryColor, TabType, ViewType } from '@/shared/constants'
import { createTaskDateObject, extractDate } from '@/shared/dates'
import { templateOfNow } from '@/shared/pageHtml/templateDates'
import { publicationOf } from '@/shared/publication'
import type { Document, ViewDefinition, ViewRule, ViewRuleGroup } from '@/shared/records'
import { keepTextFromUndo } from '@/ui/focus/undoInOwnField'
import { namedModals } from '@/ui/namedScreens'
import { useDocumentStore, useFolderStore, useVaultStore, type NewPage } from '@/store'
import { withOwnPictures } from './withOwnPictures'
import { asksForContent, definitionToFilter, parseRule, withFoldersOfProjects, type FilteredPage } from './viewRules'

declare module '@/utilities/Utils' {
  interface Utils {
    page: PageOperations
  }
}

type PageWithId = Partial<Document> & { id: string }

const workflowIcons: Record<string, { icon: string; color: string }> = {
  [PageStatus.DONE]: { icon: 'InterfaceValidationCheckCircle', color: StatusCategoryColor.DONE },
  [PageStatus.IN_PROGRESS]: { icon: 'InProgressIcon', color: StatusCategoryColor.IN_PROGRESS },
  [PageStatus.TODO]: { icon: 'InterfaceGeometricCircle', color: StatusCategoryColor.TODO },
}
const NO_STATUS_COLOR = '#949DAD'

/** What is done with pages from outside their editor, with a word to the user about it. */
export class PageOperations {
  parseRule = parseRule
  definitionToFilter = definitionToFilter
  private readonly viewPages = new Map<string, { rules: string; pages: ComputedRef<readonly Document[]> }>()

  constructor(private readonly services: AppServices) {}

  async newPage(given: Partial<Document> = {}, options: { showNotification?: boolean } = {}): Promise<string> {
    const { entities, tabs } = this.services
    const folder = given.projectId ? entities.folder.byId(given.projectId) : entities.folder.getActiveFolder()
    const isTemplate = tabs.activeTab()?.entityId === ViewType.TEMPLATES
    const projectId = given.projectId ?? folder?.id ?? null
    const page: NewPage = {
      ...entities.page.newPage(crypto.randomUUID()),
      sharingUuid: isTemplate ? null : entities.folder.addressForNew(projectId),
      ...given,
      projectId,
      ...this.freshPage('<p></p>'),
    }
    if (isTemplate) page.template = true

    await this.store(page)
    if (options.showNotification) this.showAdded(page.id)
    return page.id
  }

  async clearDate(page: PageWithId | null | undefined): Promise<void> {
    if (!page) return
    await this.update({ id: page.id, start: null })
    this.track(page.id, 'clear date')
  }

  async schedulePage(page: Document, date?: Date | null): Promise<void> {
    const previous = extractDate(page.start)
    const start = createTaskDateObject(date)
    await this.update({ id: page.id, start, end: null })
    this.track(page.id, date ? 'add date' : 'remove date')
    this.services.utils.refreshCalendarData()

    if (!date || (previous && isSameDay(previous, date)) || this.services.utils.isMobile) return
    this.services.utils.showMiscNotification('Page Scheduled', {
      actionText: 'Show',
      action: 'redirect',
      callback: () => {
        this.openPage(page.id)
        this.services.tracking.trackEventV2('Page', { action: 'Open', source: 'Notification' })
      },
    })
  }

  async archivePage(page: PageWithId): Promise<void> {
    const { tabs, utils } = this.services
    const wasPublic = publicationOf(useDocumentStore().byId(page.id) ?? {}) !== null
    if (!utils.isMobile) await tabs.closeTabsByEntityId(page.id)
    await this.update({ id: page.id, archived: true })
    this.track(page.id, 'archive')
    if (wasPublic) utils.showMiscNotification('Page Archived', { description: 'Its public address ends for good.' })
    else if (!utils.isMobile) utils.showMiscNotification('Page Archived')
  }

  async restorePage(page: PageWithId): Promise<void> {
    await this.update({ id: page.id, archived: false })
    this.track(page.id, 'unarchive')
    if (!this.services.utils.isMobile) this.showWithLink('Page Restored', page.id)
  }

  /** Asks first when other pages link to it, and where there is no trash from which it could come back. */
  async deletePage(page: Document): Promise<void> {
    const { entities, modalStack, tabs, utils } = this.services
    // Links are read from the texts of all pages.
    await useDocumentStore().whenRead()
    const backlinks = useDocumentStore().backlinks(page.id)
    if (backlinks.length || !useVaultStore().active?.filepath) {
      await modalStack.show({ component: namedModals.DeleteDocumentModal, bind: { document: page, backlinks } })
      return
    }
    const deletion = entities.page.deletePage(page.id)
    if (utils.isMobile) return
    await tabs.closeTabsByEntityId(page.id)
    if (await deletion) utils.showMiscNotification('Page Deleted')
  }

  async deleteTemplate(template: PageWithId): Promise<void> {
    await this.services.tabs.closeTabsByEntityId(template.id)
    await this.services.entities.page.deletePage(template.id)
  }

  async pinPage(page: PageWithId): Promise<void> {
    const last = useDocumentStore().pinned.at(-1)
    await this.update({ id: page.id, pinned: true, pinOrder: last ? last.pinOrder + ORDER_STEP : 0 })
    this.track(page.id, 'pin')
  }

  async unpinPage(page: PageWithId): Promise<void> {
    await this.update({ id: page.id, pinned: false, pinOrder: null })
    this.track(page.id, 'unpin')
  }

  async createPageFromTemplate(template: Document): Promise<void> {
    const { entities } = this.services
    const content = await useDocumentStore().textOf(template.id)
    if (content === null) return
    const page = this.freshPage(entities.page.prepareTemplate(templateOfNow(content)))
    const { title, yamlHeader } = template
    await this.store({ ...entities.page.newPage(page.id), ...page, title, yamlHeader })
    this.openPage(page.id)
  }

  async duplicatePage(page: PageWithId): Promise<string | undefined> {
    const copy = await useDocumentStore().duplicate(page.id)
    if (copy) this.openPage(copy.id)
    return copy?.id
  }

  async templateFromPage(page: Document): Promise<void> {
    const { entities, tracking, utils } = this.services
    const text = await useDocumentStore().textOf(page.id)
    if (text === null) return
    const content = entities.page.prepareTemplate(withoutReferences(text))
    await this.store({
      ...entities.page.newPage(crypto.randomUUID()),
      ...this.freshPage(content),
      title: page.title,
      projectId: page.projectId,
      yamlHeader: page.yamlHeader,
      template: true,
    })
    utils.showMiscNotification('Template saved', {
      actionText: 'Go to templates',
      action: 'redirect',
      callback: () => {
        void entities.view.openTemplates()
        tracking.trackEventV2('Template', { action: 'Open', source: 'Notification' })
      },
    })
  }

  sharePage(page: Document): void {
    void this.services.modalStack.show({ component: namedModals.SharePageModal, bind: { document: page } })
  }

  async exportMarkdown(page: Document | null | undefined): Promise<void> {
    if (!page) return
    const { tracking, utils } = this.services
    try {
      const file = new Blob([await this.toMarkdown(page)], { type: 'text/plain;charset=utf-8' })
      await utils.fileSystem.saveAs(file, `${page.title || 'Untitled'}.md`)
      tracking.trackEventV2('Page', { action: 'Export Markdown' })
    } catch (error) {
      console.error('A page could not be exported', error)
      utils.showErrorNotification('The page could not be exported')
    }
  }

  private async toMarkdown(page: Document): Promise<string> {
    const { id } = page
    await useDocumentStore().flush(id)
    const text = await useDocumentStore().textOf(id)
    if (text === null) throw new Error(`The text of page ${id} could not be read`)
    const markdown = await this.services.serviceRegistry.invoke('database', DatabaseOperation.CONVERT_TO_MD, {
      contents: [await withOwnPictures(this.services, text, page)],
      vaultId: useVaultStore().activeVaultId ?? '',
      callerContext: 'utils/page.ts exportMarkdown',
    })
    if (!Array.isArray(markdown)) throw new Error(`Page ${id} could not be turned into markdown`)
    return markdown.join('')
  }

  getWorkflowIcon(status: PageStatus | null | undefined): { icon: string; color: string } {
    if (status === null) return { icon: 'InterfaceDeleteCircle', color: NO_STATUS_COLOR }
    return workflowIcons[status ?? ''] ?? { icon: 'InterfaceEditSelectAreaCircleDash', color: NO_STATUS_COLOR }
  }

  constructEntityGetter(definition: ViewDefinition | null | undefined) {
    const filters = definitionToFilter(definition)
    return <Page extends FilteredPage>(pages: readonly Page[]) =>
      pages.filter(page => filters.every(filter => filter(page)))
  }

  getPagesByDefinition(definition: ViewDefinition | null | undefined): (Document & FilteredPage)[] {
    const { page } = this.services.entities
    return this.filterPages(definition).map(record => ({ ...record, ...page.getPostprocessingMap(record.id) }))
  }

  /**
   * The latest come first, as most lists have it: what is nearly in order is quickly sorted. They stay until something
   * changes, so a view that is opened again has its pages at once.
   */
  pagesOfView(viewId: string, definition: ViewDefinition): readonly Document[] {
    const rules = JSON.stringify(definition)
    let known = this.viewPages.get(viewId)
    if (known?.rules !== rules) {
      const { page } = this.services.entities
      known = { rules, pages: computed(() => this.filterPages(definition, page.getSortedPages())) }
      this.viewPages.set(viewId, known)
    }
    return known.pages.value
  }

  /** The records as they are, for lists and counts of thousands of pages. */
  filterPages(
    definition: ViewDefinition | null | undefined,
    pages: readonly Document[] = this.services.entities.page.list(),
  ): Document[] {
    const { page } = this.services.entities
    const filters = definitionToFilter(withFoldersOfProjects(definition ?? [], useFolderStore().folderChildren))
    const contentOf = asksForContent(definition) ? page.contentForFilters.bind(page) : () => undefined
    return pages.filter(record => {
      const content = contentOf(record)
      return filters.every(filter => filter(record, content))
    })
  }

  private freshPage(content: string) {
    const now = new Date().toISOString()
    return { id: crypto.randomUUID(), content, status: 'new' as const, createdAt: now, updatedAt: now }
  }

  /** The page is in the window at once. The update then stores it in the database. */
  private async store(page: NewPage): Promise<void> {
    const documents = useDocumentStore()
    await documents.new(page)
    void documents.update(page)
  }

  private update(change: PageWithId): Promise<void> {
    keepTextFromUndo()
    return useDocumentStore().update(change)
  }

  private openPage(id: string): void {
    const { tabs } = this.services
    void tabs.openTab(tabs.createNewTabObject(id, TabType.DOCUMENT))
  }

  private showAdded(pageId: string): void {
    const isHidden = this.activeViewFiltersBeyondNewPages()
    this.showWithLink(isHidden ? 'Page added, but not visible' : 'Page added', pageId, {
      description: isHidden ? 'For a page to be visible, it must match your view filters.' : undefined,
    })
  }

  private showWithLink(text: string, pageId: string, bind: Record<string, unknown> = {}): void {
    this.services.utils.showMiscNotification(text, {
      ...bind,
      actionText: 'Show page',
      action: 'redirect',
      callback: () => this.openPage(pageId),
    })
  }

  /** Whether a new page could not be in the open view, because that wants labels or tasks. */
  private activeViewFiltersBeyondNewPages(): boolean {
    const { entities, tabs } = this.services
    const tab = tabs.activeTab()
    const view = tab?.type === TabType.VIEW ? entities.view.getViewById(tab.entityId) : null
    const rules = ((view?.definition[0] as ViewRuleGroup | undefined)?.definition ?? []) as ViewRule[]
    const labels = rules.find(({ property }) => property === 'labels')?.value
    const tasks = rules.find(({ property }) => property === 'tasks')
    return tasks?.operation === 'has' || (Array.isArray(labels) && labels.length > 0)
  }

  private track(pageId: string, action: string): void {
    this.services.tracking.trackEvent('document', { action, entity_id: pageId })
  }
}

/** Takes out of a template the events that it mentions, and tasks that older versions kept outside of their pages. */
function withoutReferences(content: string): string {
  return content
    .replace(/<vue-todo(?=[^>]*\suuid=["'])[^>]*><\/vue-todo>/g, '')
    .replace(/<inline-event\s[^<>]*><\/inline-event>/g, '')
}
