import { cloneDeep, isEqual } from 'lodash-es'
import { TabType, ViewType } from '@/shared/constants'
import { compareNames } from '@/shared/names/compareNames'
import type {
  Document,
  RuleOperation,
  View,
  ViewDefinition,
  ViewOptions,
  ViewRule,
  ViewRuleGroup,
} from '@/shared/records'
import { useDocumentStore, useViewStore } from '@/store'
import { makeOne } from '@/ui/focus/makeOne'
import { EntityController } from '../EntityController'
import {
  DEFAULT_VIEW_ICON,
  allOf,
  defaultViews,
  pagesThatPass,
  templatesView,
  viewOptions,
} from '@/shared/builtInViews'
import {
  filterProperty,
  readableOperation,
  replaceRule,
  selectOptions,
  selectedItems,
  withLabelRenamed,
  type FilterControl,
  type FilterProperty,
} from './viewFilters'
import { buildMobileRows, type Section } from './buildRows'
import type { PageListRow } from './PageListRow'
import { comparePages, sortPages } from './sortPages'
import { isGrouped, sectionName, sectionOf, sectionsOf, type SectionId } from './viewSections'

type ViewChange = Partial<View> & { id: string }

/** Saved page lists, and the ones that every vault has from the start. */
export class ViewEntityService extends EntityController<View> {
  protected override readonly dbTable = 'views'
  /** New views that their person has not saved yet. */
  private readonly drafts = new Set<string>()

  protected get store() {
    return useViewStore()
  }

  get defaultViews(): View[] {
    return defaultViews()
  }

  getTemplatesView(): View {
    return templatesView()
  }

  /** Finds a stored view by its id, or a built-in one by the name of its type. */
  getViewById(id: string): View | null {
    const [stored, builtIn] = [this.byId(id), this.builtIn(id)]
    // What a built-in view lists cannot be changed, but an earlier version of the application may have stored it. So
    // the definition of today counts.
    return stored && builtIn ? { ...stored, definition: builtIn.definition } : (stored ?? builtIn)
  }

  getViewByType(type: ViewType): View | null {
    return this.builtIn(type) ?? this.list().find(view => view.type === type) ?? null
  }

  getViewDefinition(id: string): ViewDefinition | null {
    return this.getViewById(id)?.definition ?? null
  }

  getViewOptions(id: string): ViewOptions {
    return this.getViewById(id)?.viewOptions ?? {}
  }

  getViewName(id: string): string {
    return this.getViewById(id)?.name || 'Untitled View'
  }

  getViewColor(id: string): string {
    return this.getViewById(id)?.color || '#626F83'
  }

  getViewIcon(id: string): string {
    return this.getViewById(id)?.icon || DEFAULT_VIEW_ICON
  }

  getViewEmoji(id: string): string | null {
    return this.getViewById(id)?.emoji || null
  }

  getDefaultViewIcon(): string {
    return DEFAULT_VIEW_ICON
  }

  isCustomView(id: string): boolean {
    return this.getViewById(id)?.type === ViewType.CUSTOM
  }

  editingView(id: string): boolean {
    return Boolean(this.getViewById(id)?.editing)
  }

  /** The views of the sidebar, in its order. Copies of a built-in view share its place, and stand there by name. */
  getDisplayedViews(): View[] {
    const stored = this.list()
    const missing = defaultViews().filter(view => !stored.some(({ id }) => id === view.id))
    return [...missing, ...stored]
      .filter(view => view.display !== false)
      .sort((a, b) => a.order - b.order || compareNames(a.name, b.name))
  }

  getPagesByDefinition(definition: ViewDefinition): Document[] {
    return this.context.utils.page.getPagesByDefinition(definition)
  }

  filterPagesByDefinition(pages: readonly Document[], rules: readonly ViewRule[]): Document[] {
    return this.context.utils.page.filterPages(allOf(...rules), pages)
  }

  /** Days have their own place in the sidebar, so All Pages doesn't count them. */
  getSidebarCount(id: string): number {
    const view = this.getViewById(id)
    if (!view?.definition) return 0
    const definition = cloneDeep(view.definition)
    const group = definition[0] as ViewRuleGroup | undefined
    if (view.type === ViewType.ALL_PAGES) {
      group?.definition?.push({ property: 'dailyDoc', operation: 'isNotSet', value: null })
    }
    return this.context.utils.page.filterPages(definition).length
  }

  /**
   * Changes a view. A built-in one stays as it is: the change is made to a copy, which opens with the same filters and
   * the same order by hand.
   */
  async update(change: ViewChange, filterDefinition: readonly ViewRule[] = []): Promise<void> {
    const original = defaultViews().find(({ id }) => id === change.id)
    if (!original) return this.store.update(change)
    // Until the copy is there, whoever presses on still sees the built-in one, and would get one more copy each time.
    await makeOne(() => this.openCopy(original, change, filterDefinition))
  }

  private async openCopy(original: View, change: ViewChange, filterDefinition: readonly ViewRule[]): Promise<void> {
    const copy: View = { ...original, ...change, id: crypto.randomUUID(), isDefault: false, type: ViewType.CUSTOM }
    if (copy.name === original.name) copy.name = this.nextName(original.name)
    if (change.editing) this.drafts.add(copy.id)
    for (const { id, viewOrder } of useDocumentStore().list) {
      const place = viewOrder?.[original.id]
      if (place !== undefined) this.context.entities.page.keepPageListOrder(copy.id, id, place)
    }
    await this.store.update(copy)
    const { tabs } = this.context
    await tabs.openTab(tabs.createNewTabObject(copy.id, TabType.VIEW, { showControls: true, filterDefinition }))
  }

  /** A free name such as "Active 2", since the copy stands beside its original in the sidebar. */
  private nextName(name: string): string {
    const taken = new Set(this.list().map(view => view.name))
    let number = 2
    while (taken.has(`${name} ${number}`)) number++
    return `${name} ${number}`
  }

  /** A built-in view is stored whole the first time. */
  async batchUpdate(views: ViewChange[]): Promise<void> {
    await Promise.all(
      views.map(view => this.store.update(this.byId(view.id) ? view : { ...this.builtIn(view.id), ...view })),
    )
  }

  async editView(id: string): Promise<void> {
    const { tabs } = this.context
    const tab = tabs.createNewTabObject(id, TabType.VIEW)
    await this.update({ id, editing: true })
    if (!this.builtIn(id)) await tabs.openTab(tab)
  }

  /** Ends the editing. A new view that is left without being saved is deleted. */
  async endEditing(id: string, change?: Partial<View>): Promise<void> {
    const isDraft = this.drafts.delete(id)
    await (isDraft && !change ? this.deleteView(id) : this.update({ ...change, id, editing: false }))
  }

  async deleteView(id: string): Promise<void> {
    const { tabs, tracking } = this.context
    await tabs.openTab(tabs.createNewTabObject(TabType.NEW, TabType.NEW))
    await tabs.closeTabsByEntityId(id)
    await this.store.delete(id)
    tracking.trackEvent('view', { action: 'delete' })
  }

  async newView(rules: ViewRule[] = [], options?: ViewOptions): Promise<string> {
    const view: View = {
      id: crypto.randomUUID(),
      isDefault: false,
      editing: true,
      order: this.context.utils.sidebar.getNewSidebarOrder(),
      type: ViewType.CUSTOM,
      name: '',
      icon: DEFAULT_VIEW_ICON,
      display: true,
      definition: pagesThatPass(rules),
      viewOptions: viewOptions({
        groupBy: 'pageStatus',
        sortBy: 'manual',
        selectedDisplayProperties: ['icon', 'updated'],
        ...options,
      }),
    }
    this.drafts.add(view.id)
    await this.update(view)
    this.context.tracking.trackEvent('view', { action: 'create' })
    return view.id
  }

  /** Views that are filtered by the label get its new name, so that they still show the same pages. */
  renameLabel(label: string, newLabel: string): void {
    for (const { id, definition } of this.list()) {
      const renamed = withLabelRenamed(definition, label, newLabel)
      if (!isEqual(renamed, definition)) void this.store.update({ id, definition: renamed })
    }
  }

  async openTemplates(): Promise<void> {
    const { tabs } = this.context
    await tabs.openTab(tabs.createNewTabObject(ViewType.TEMPLATES, TabType.VIEW))
  }

  viewSelectOptions() {
    return selectOptions(this.context.entities)
  }

  propertyViewDefinition(property: string): FilterProperty | undefined {
    return filterProperty(this.context.entities, property)
  }

  createDefinitionControl(
    control: Pick<FilterProperty, 'name' | 'placeholderSuffix' | 'property'> & { operation: RuleOperation },
    rules: readonly ViewRule[],
  ): FilterControl {
    const multiselect = ['in', 'notin', 'overlap'].includes(control.operation)
    return {
      name: `Filter by ${control.name}`,
      searchPlaceholder: `Filter ${control.placeholderSuffix}`,
      placeholder: `Select ${control.placeholderSuffix}`,
      items: this.viewSelectOptions()[control.property],
      multiselect,
      selectedItems: selectedItems(rules, control.property) ?? (multiselect ? [] : null),
    }
  }

  createUpdateWrapper(property: string, operation: RuleOperation, rules: readonly ViewRule[]) {
    return (value: unknown): ViewRule[] => replaceRule(rules, { property, operation, value })
  }

  readableOperation(operation: RuleOperation): string {
    return readableOperation(operation)
  }

  selectedItemsByProperty(rules: readonly ViewRule[], property: string): unknown {
    return selectedItems(rules, property)
  }

  sort(options: ViewOptions = {}, listId?: string) {
    return comparePages(options, listId)
  }

  sortPages(pages: readonly Document[], options?: ViewOptions, listId?: string): Document[] {
    return pages.toSorted(this.sort(options, listId))
  }

  getSections(options: ViewOptions, type: ViewType): SectionId[] {
    return sectionsOf(this.context.entities, options, type)
  }

  getSectionName(section: SectionId, options: ViewOptions): string {
    return sectionName(this.context.entities, section, options)
  }

  pagesForSection(section: SectionId, pages: readonly Document[], options: ViewOptions, listId?: string): Document[] {
    const inSection = isGrouped(options) ? pages.filter(page => sectionOf(page, options) === section) : pages
    return this.sortPages(inSection, options, listId)
  }

  /** Null for a list without sections. */
  listSections(options: ViewOptions, type: ViewType, collapsed: Record<string, boolean> = {}): Section[] | null {
    if (!isGrouped(options)) return null
    return this.getSections(options, type).map(id => ({
      id,
      name: this.getSectionName(id, options),
      collapsed: collapsed[String(id)] ?? false,
    }))
  }

  /** `listId` is the id of the view or folder, by which pages keep their order by hand. */
  getFlattenedPagesMobile(
    pages: readonly Document[],
    options: ViewOptions,
    type: ViewType,
    listId = '',
  ): PageListRow[] {
    return buildMobileRows({
      pages,
      sections: this.listSections(options, type),
      sectionOf: page => sectionOf(page, options),
      sort: shown => sortPages(shown, listId, options),
    })
  }

  private builtIn(id: string): View | null {
    return [...defaultViews(), templatesView()].find(view => view.id === id) ?? null
  }
}
