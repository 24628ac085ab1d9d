import { onBeforeUnmount, shallowRef } from 'vue'
import { useServices } from '@/services'
import type { PageStatus } from '@/shared/constants'
import { useAppSettingsStore, useDragStore } from '@/store'
import { createEdgeScroll } from './createEdgeScroll'
import { findListDrop, pageBefore, type ListDrop } from './findListDrop'
import type { PageListRow } from './PageListRow'
import { usePageListContext } from './usePageListContext'

interface ListDragOptions {
  scroller: () => HTMLElement | null
  rows: () => readonly PageListRow[]
  isGrouped: () => boolean
  /** The element of a page's row. */
  rowElement: (pageId: string) => HTMLElement | null
  onDrop: () => void
}

const TREMBLE = 4
const FLASH_DELAY = 100

/** Pages are moved in a list by hand, and between the sections of their statuses. */
export function useListDrag({ scroller, rows, isGrouped, rowElement, onDrop }: ListDragOptions) {
  const { entities, events, utils } = useServices()
  const { listId } = usePageListContext()
  const drag = useDragStore()
  const drop = shallowRef<ListDrop | null>(null)
  let pressed: { page: string; event: PointerEvent } | null = null
  let pointerY = 0
  const edgeScroll = createEdgeScroll(scroller, look)

  function press(pageId: string, event: PointerEvent): void {
    if (event.button !== 0) return
    pressed = { page: pageId, event }
    window.addEventListener('pointermove', move)
    window.addEventListener('pointerup', release)
    window.addEventListener('keydown', cancelOnEscape, { capture: true })
  }

  function move({ clientX, clientY, pageX, pageY }: PointerEvent): void {
    if (!pressed) return
    const start = pressed.event
    if (!drag.dragData && Math.hypot(clientX - start.clientX, clientY - start.clientY) <= TREMBLE) return
    if (!drag.dragData) {
      drag.setDrag({ entityId: listId, data: { pageId: pressed.page } })
      events.emit('sidebar:dragstart', { pageX, pageY })
    }
    pointerY = clientY
    edgeScroll.follow(clientY)
    look()
  }

  function look(): void {
    const element = scroller()
    if (!element || !pressed) return
    const { top, bottom } = element.getBoundingClientRect()
    const isOver = pointerY >= top && pointerY <= bottom
    drop.value = isOver ? findListDrop(rows(), pointerY - top + element.scrollTop, pressed.page) : null
  }

  function release(): void {
    if (drag.dragData && pressed && drop.value) void handleDrop(pressed.page, drop.value)
    end()
  }

  function cancelOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !drag.dragData) return
    event.preventDefault()
    event.stopPropagation()
    end()
  }

  function end(): void {
    if (pressed) drag.clearDrag()
    pressed = null
    drop.value = null
    edgeScroll.stop()
    window.removeEventListener('pointermove', move)
    window.removeEventListener('pointerup', release)
    window.removeEventListener('keydown', cancelOnEscape, { capture: true })
  }
  onBeforeUnmount(end)

  async function handleDrop(pageId: string, landed: ListDrop): Promise<void> {
    onDrop()
    const { target, sectionId } = landed
    if (target?.row.order !== undefined) {
      const inSection = rows().filter(({ groupId, id }) => groupId === sectionId && id !== pageId)
      const previous = pageBefore(rows(), landed, pageId)?.order ?? null
      const order = utils.pageList.calculateOrder(previous, target.row.order)
      await utils.pageList.settleOrder(inSection, listId)
      entities.page.setPageListOrder(listId, pageId, order)
    }
    if (isGrouped()) entities.page.setPageListStatus(listId, pageId, sectionId as PageStatus | null)
    setTimeout(() => dropAnimation(pageId), FLASH_DELAY)
  }

  /** Shows where the page has gone. */
  function dropAnimation(pageId: string): void {
    const element = rowElement(pageId)
    if (!element || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const highlight = useAppSettingsStore().theme === 'DARK' ? '#262d39' : '#eceef0'
    const colors = [highlight, 'transparent', highlight, 'transparent']
    element.animate([{}, ...colors.map(backgroundColor => ({ backgroundColor })), {}], 1000)
  }

  return { drop, press }
}
