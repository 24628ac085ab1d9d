import { computed, shallowRef, watch } from 'vue'
import { hasModifier } from '@/ui/focus/fields'
import { giveToText } from '@/ui/focus/heldKeys'
import { TypedName } from '@/ui/focus/TypedName'
import { wasFocusedByPointer } from '@/ui/focus/writing'
import { rowInstead } from './rowInstead'
import type { TreeRow } from './treeRows'

export interface TreeKeyActions {
  open(row: TreeRow, event: KeyboardEvent): void
  toggle(row: TreeRow): void
  rename(row: TreeRow): void
  showMenu(row: TreeRow): void
  /** Moves a row one place up or down among its siblings. */
  move(row: TreeRow, direction: 1 | -1): void
  reveal(row: TreeRow): void
}

/** The usual keys of a tree. The tree itself has the focus, and names the row on which the keys act. */
export function useTreeKeys(rows: () => readonly TreeRow[], shownId: () => string | null, actions: TreeKeyActions) {
  const typedName = new TypedName()
  const activeKey = shallowRef<string | null>(null)
  const activeRow = computed(() => rows().find(row => row.key === activeKey.value) ?? null)

  watch(rows, (now, before) => {
    const key = activeKey.value
    if (key && !activeRow.value) activeKey.value = rowInstead(before, now, key)?.key ?? null
  })

  function activate(row: TreeRow | undefined): void {
    if (!row) return
    activeKey.value = row.key
    actions.reveal(row)
  }

  function enter(): void {
    if (!activeRow.value) activate(rows().find(row => row.node.id === shownId()) ?? rows()[0])
  }

  function press(event: KeyboardEvent): void {
    const row = activeRow.value
    const isTyped = event.target instanceof HTMLInputElement
    if (!row || isTyped || event.isComposing) return
    const isLetter = event.key.length === 1 && !hasModifier(event)
    // After a mere click on an entry, letters are meant for the page that it has opened.
    if (isLetter && wasFocusedByPointer() && giveToText(event)) return event.stopPropagation()
    // Letters, arrows and the like are meant for the tree, and must not reach the list of pages beside it.
    const isShortcut = event.ctrlKey || event.metaKey || /^F\d+$/.test(event.key)
    if (!isShortcut) event.stopPropagation()
    if (findByName(row, event) || actOn(row, event) || moveFrom(row, event)) event.preventDefault()
  }

  /**
   * A click on a page leads into its text. F2 as the next key still renames the entry, and Delete, which is meant for it
   * too, erases nothing in the text.
   */
  function expectKeys(row: TreeRow): void {
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    const press = (event: KeyboardEvent): void => {
      const key = hasModifier(event) ? '' : event.key
      // It can be held, or pressed again.
      if (key !== 'Delete') listening.abort()
      if (key !== 'Delete' && key !== 'F2') return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (key === 'F2') actions.rename(row)
    }
    window.addEventListener('keydown', press, options)
    window.addEventListener('pointerdown', () => listening.abort(), options)
  }

  function actOn(row: TreeRow, event: KeyboardEvent): boolean {
    const { key, altKey, shiftKey } = event
    if (altKey && key === 'ArrowUp') actions.move(row, -1)
    else if (altKey && key === 'ArrowDown') actions.move(row, 1)
    else if (key === 'Enter' || key === ' ') actions.open(row, event)
    else if (key === 'F2') actions.rename(row)
    else if (key === 'ContextMenu' || (shiftKey && key === 'F10')) actions.showMenu(row)
    else return false
    return true
  }

  function moveFrom(row: TreeRow, { key, altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
    if (altKey || ctrlKey || metaKey) return false
    const list = rows()
    const index = list.indexOf(row)
    const { node } = row
    const isExpanded = node.type === 'folder' && node.expanded

    if (key === 'ArrowDown') activate(list[index + 1])
    else if (key === 'ArrowUp') activate(list[index - 1])
    else if (key === 'Home') activate(list[0])
    else if (key === 'End') activate(list.at(-1))
    else if (key === 'ArrowRight' && isExpanded) activate(list[index + 1])
    else if (key === 'ArrowRight' && node.type === 'folder') actions.toggle(row)
    else if (key === 'ArrowLeft' && isExpanded) actions.toggle(row)
    else if (key === 'ArrowLeft') activate(list.find(({ key: id }) => id === row.path.at(-1)))
    else return false
    return true
  }

  function findByName(row: TreeRow, event: KeyboardEvent): boolean {
    if (!typedName.take(event)) return false
    const list = rows()
    activate(typedName.find(list, list.indexOf(row), ({ node }) => node.name))
    return true
  }

  return { activeKey, activeRow, activate, enter, expectKeys, press }
}
