import { shallowRef } from 'vue'
import { useServices } from '@/services'
import { SortingOptions, type PageStatus } from '@/shared/constants'
import type { Document } from '@/shared/records'
import { useAppSettingsStore, useDragStore } from '@/store'
import { findListDrop, type ListDrop } from './findListDrop'
import type { PageListRow, SectionId } from '@/entities/view/PageListRow'
import { sectionOf } from '@/entities/view/viewSections'
import { useListFilters } from './useListFilters'
import { usePageListContext } from './usePageListContext'
import { usePointerDrag } from './usePointerDrag'

interface ListDragOptions {
  scroller: () => HTMLElement | null
  rows: () => readonly PageListRow[]
  isGrouped: () => boolean
  /** The properties that the rows show of their pages. */
  properties: () => ReadonlySet<string>
  /** The element of a page's row. */
  rowElement: (pageId: string) => HTMLElement | null
  onDrop: () => void
}

const FLASH_DELAY = 100

/** Lets pages be dragged to other places in a list, and to the sections of other statuses. */
export function useListDrag({ scroller, rows, isGrouped, properties, rowElement, onDrop }: ListDragOptions) {
  const { entities, events, utils } = useServices()
  const { listId, listType, options } = usePageListContext()
  const { rules, hasInteractiveFilters } = useListFilters()
  const drag = useDragStore()
  /** Where the dragged page would land. */
  const drop = shallowRef<ListDrop | null>(null)

  const { press, endedDrag } = usePointerDrag<string>({
    scroller,
    onStart(pageId, { pageX, pageY }) {
      const { left = pageX, width = 0 } = rowElement(pageId)?.getBoundingClientRect() ?? {}
      const row = { width, offsetX: pageX - left, properties: properties() }
      drag.setDrag({ entityId: listId, data: { pageId }, row })
      events.emit('sidebar:dragstart', { pageX, pageY })
    },
    onMove(pageId, { x, y }) {
      const element = scroller()
      if (!element) return
      const { left, right, top, bottom } = element.getBoundingClientRect()
      const isOver = x >= left && x <= right && y >= top && y <= bottom
      drop.value = isOver ? findListDrop(rows(), y - top + element.scrollTop, pageId) : null
    },
    onDrop: pageId => drop.value && handleDrop(pageId, drop.value),
    onEnd() {
      drop.value = null
      drag.clearDrag()
    },
  })

  function handleDrop(pageId: string, { target, sectionId }: ListDrop): void {
    onDrop()
    // Only in a list that is sorted by hand. In any other, nobody would see the place.
    if (target && options.value.sortBy === SortingOptions.MANUAL) {
      const inSection = ({ page, groupId }: PageListRow) =>
        page && page.id !== pageId && groupId === sectionId ? page : []
      const before = rows().slice(0, target.index).flatMap(inSection)
      const next = rows().slice(target.index).flatMap(inSection)[0]
      const others = hasInteractiveFilters.value ? listUnfiltered(pageId, sectionId) : rows().flatMap(inSection)
      const positionOf = (page?: Document) => others.findIndex(({ id }) => id === page?.id)
      utils.pageList.placePage(listId, pageId, others, next ? positionOf(next) : positionOf(before.at(-1)) + 1)
    }
    if (isGrouped()) entities.page.setPageListStatus(listId, pageId, sectionId as PageStatus | null)
    setTimeout(() => dropAnimation(pageId), FLASH_DELAY)
  }

  /** The other pages of a section, with those that a filter hides at the moment. These keep their places too. */
  function listUnfiltered(pageId: string, sectionId: SectionId): readonly Document[] {
    const source = rules.value.filter(({ property }) => property === 'dailyDoc')
    const ofView = utils.page.filterPages([...(entities.view.getViewById(listId)?.definition ?? []), ...source])
    // A view that is being edited can show pages that are not yet its own.
    const pages = new Set([...rows().flatMap(({ page }) => page ?? []), ...ofView])
    const others = [...pages].filter(page => page.id !== pageId && sectionOf(page, options.value) === sectionId)
    return utils.pageList.sortPagesByOrder(others, listId, listType)
  }

  /** Lights up the page where it has landed. */
  function dropAnimation(pageId: string): void {
    const element = rowElement(pageId)
    if (!element || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const highlight = useAppSettingsStore().theme === 'DARK' ? '#262d39' : '#eceef0'
    const colors = [highlight, 'transparent', highlight, 'transparent']
    element.animate([{}, ...colors.map(backgroundColor => ({ backgroundColor })), {}], 1000)
  }

  return { drop, press, endedDrag }
}
