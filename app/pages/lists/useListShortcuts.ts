import { inject, onBeforeUnmount, watch } from 'vue'
import { useServices } from '@/services'
import { PageListEntityType, TabType } from '@/shared/constants'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import type { PageListRow, SectionId } from './PageListRow'
import type { useListSelection } from './useListSelection'
import { usePageListContext } from './usePageListContext'
import { useTaskTick } from './useTaskTick'

interface RowActions {
  handleCollapse: (section: SectionId) => void
  openAdder: (row: PageListRow) => void
  openStatus: (row: PageListRow) => void
}

/** The keys of the list in the active tab. They belong to one list at a time. */
export function useListShortcuts(selection: ReturnType<typeof useListSelection>, actions: RowActions): void {
  const { entities, shortcutsManager, tabs, tracking, utils } = useServices()
  const { source } = usePageListContext()
  const toggle = useTaskTick(source)
  const isActive = inject(TabInjectionKeys.IS_ACTIVE)!
  const aliases = shortcutsManager.availableShortcuts
  const { PAGE, TASK, SECTION_HEADER, PAGE_ADDER } = PageListEntityType

  /** Acts only while the selected row is of the kind. */
  function on(type: PageListEntityType, act: (row: PageListRow) => void): () => void {
    return () => {
      const row = selection.selectedRow.value
      if (row?.type === type) act(row)
    }
  }

  function open(row: PageListRow): void {
    tracking.trackEventV2('Page', { action: 'Open', source: 'Shortcut', sourceMeta: source })
    void tabs.openTab(tabs.createNewTabObject(row.id!, TabType.DOCUMENT))
  }

  function completeTask({ id }: PageListRow): void {
    const task = entities.task.byId(id!)
    if (task) toggle(task)
  }

  function showTask({ id }: PageListRow): void {
    const task = entities.task.byId(id!)
    if (task) void entities.task.showInContext(task, source ?? undefined)
  }

  const bindings: [string, () => void][] = [
    [aliases.BLUR, selection.clearSelection],
    [aliases.VIEW_UP, () => selection.handleArrows('ArrowUp')],
    [aliases.VIEW_DOWN, () => selection.handleArrows('ArrowDown')],
    [aliases.VIEW_GROUP_UP, () => selection.handleArrows('ArrowUp', true)],
    [aliases.VIEW_GROUP_DOWN, () => selection.handleArrows('ArrowDown', true)],
    [aliases.VIEW_COLLAPSE_SECTION, on(SECTION_HEADER, row => actions.handleCollapse(row.id))],
    [
      aliases.VIEW_PAGE_OPEN,
      () => {
        on(PAGE, open)()
        on(PAGE_ADDER, actions.openAdder)()
        on(SECTION_HEADER, row => actions.handleCollapse(row.id))()
      },
    ],
    [aliases.VIEW_ARCHIVE_PAGE, on(PAGE, row => void utils.page.archivePage(row.page!))],
    [aliases.VIEW_DELETE_PAGE, on(PAGE, row => void utils.page.deletePage(row.page!))],
    [aliases.VIEW_STATUS, on(PAGE, actions.openStatus)],
    [aliases.TASKS_COMPLETE, on(TASK, completeTask)],
    [aliases.TASKS_ACTIONS_NAVIGATE, on(TASK, showTask)],
  ]

  function registerShortcuts(): void {
    shortcutsManager.enableNamespace('editor-inactive')
    shortcutsManager.enableNamespace('view')
    for (const [alias, handler] of bindings) shortcutsManager.registerShortcut(alias, handler)
  }

  function removeShortcuts(): void {
    shortcutsManager.disableNamespace('view')
    shortcutsManager.removeShortcut(...bindings.map(([alias]) => alias))
  }

  // Of two lists that change places, the one that is left goes first.
  watch(isActive, active => active || removeShortcuts(), { flush: 'pre' })
  watch(isActive, active => active && registerShortcuts(), { flush: 'post', immediate: true })
  onBeforeUnmount(() => isActive.value && removeShortcuts())
}
