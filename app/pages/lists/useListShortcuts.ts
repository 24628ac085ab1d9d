import { useServices } from '@/services'
import { PageListEntityType, TabType } from '@/shared/constants'
import type { Task } from '@/shared/records'
import { useListKeys } from '@/shell/tabs/useListKeys'
import { useTaskActions } from '../tasks/useTaskActions'
import type { PageListRow, SectionId } from '@/entities/view/PageListRow'
import type { useListSelection } from './useListSelection'
import { usePageListContext } from './usePageListContext'

interface RowActions {
  handleCollapse: (section: SectionId) => void
  openAdder: (row: PageListRow) => void
  openStatus: (row: PageListRow) => void
}

/** The keys of the list in the active tab. They belong to one list at a time. */
export function useListShortcuts(selection: ReturnType<typeof useListSelection>, actions: RowActions): void {
  const { entities, shortcutsManager, tabs, tracking, utils } = useServices()
  const { source } = usePageListContext()
  const tasks = useTaskActions({ source })
  const aliases = shortcutsManager.availableShortcuts
  const { PAGE, TASK, SECTION_HEADER, PAGE_ADDER } = PageListEntityType

  /** Makes an action that works only while a row of this kind is selected. */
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

  function onTask(act: (task: Task) => void): () => void {
    return on(TASK, ({ id }) => {
      const task = entities.task.byId(id!)
      if (task) act(task)
    })
  }

  useListKeys('view', {
    [aliases.BLUR]: selection.clearSelection,
    [aliases.VIEW_UP]: () => selection.handleArrows('ArrowUp'),
    [aliases.VIEW_DOWN]: () => selection.handleArrows('ArrowDown'),
    [aliases.VIEW_GROUP_UP]: () => selection.handleArrows('ArrowUp', true),
    [aliases.VIEW_GROUP_DOWN]: () => selection.handleArrows('ArrowDown', true),
    [aliases.VIEW_COLLAPSE_SECTION]: on(SECTION_HEADER, row => actions.handleCollapse(row.id)),
    [aliases.VIEW_PAGE_OPEN]: () => {
      on(PAGE, open)()
      on(PAGE_ADDER, actions.openAdder)()
      on(SECTION_HEADER, row => actions.handleCollapse(row.id))()
    },
    [aliases.VIEW_ARCHIVE_PAGE]: on(PAGE, row => void utils.page.archivePage(row.page!)),
    [aliases.VIEW_DELETE_PAGE]: on(PAGE, row => void utils.page.deletePage(row.page!)),
    [aliases.VIEW_STATUS]: on(PAGE, actions.openStatus),
    [aliases.TASKS_COMPLETE]: onTask(tasks.toggle),
    [aliases.TASKS_ACTIONS_NAVIGATE]: onTask(tasks.show),
  })
}
