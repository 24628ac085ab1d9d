import { provide, watch, type ComputedRef } from 'vue'
import { toDayKey, toMyDayKey } from '@/shared/dates'
import { plainKeyOf } from '@/shared/plainKeyOf'
import type { TabData } from '@/shared/records'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { caretOf } from '@/shell/tabs/scrollPositions'
import type { useBaseTab } from '@/shell/tabs/useBaseTab'
import { fieldAt, hasModifier, writes } from '@/ui/focus/fields'
import { isTextWritten } from '@/ui/focus/writing'

/** With these keys the person chooses where to write. */
const moveKeys = /^(?:Arrow|Page|Home|End|Backspace|Delete|Tab)/

/**
 * What was planned for a day, or written elsewhere, is no line to go on with. Until the person has put the caret into the
 * text since the day began, it is at the start, and the first words get a line of their own there.
 */
export function useFirstWords(
  day: ComputedRef<Date>,
  tab: Pick<ReturnType<typeof useBaseTab>, 'tabData' | 'getScrollPosition' | 'setScrollPosition'>,
  beginLine: () => (() => boolean) | null,
) {
  /** Whether undo has taken their line away. Then the next words are the first again. */
  let isLineUndone = () => false

  /** When the person did so. By the day: while somebody types, its page can be joined with that of another device, under the other's id. */
  const mark = () => caretOf(toDayKey(day.value))

  function isCaretChosen(): boolean {
    const chosenAt = tab.getScrollPosition(mark())
    if (chosenAt === undefined || isLineUndone()) return false
    const dayKey = toDayKey(day.value)
    return dayKey > toMyDayKey(new Date()) || toMyDayKey(new Date(chosenAt)) >= dayKey
  }

  function chooseCaret(): void {
    if (isCaretChosen()) return
    isLineUndone = () => false
    tab.setScrollPosition(Date.now(), mark())
  }

  provide(TabInjectionKeys.GET_SCROLL_POSITION, key =>
    key.startsWith(caretOf('')) && !isCaretChosen() ? undefined : tab.getScrollPosition(key),
  )
  const isLed = ({ focus, found, searchOpen }: TabData) => Boolean(focus || found || searchOpen)
  watch(
    () => isLed(tab.tabData.value),
    isLedNow => isLedNow && chooseCaret(),
    { immediate: true, flush: 'sync' },
  )

  function write(event: Event): void {
    if (!isTextWritten.value || isCaretChosen()) return
    // Before the line is there, or the next letter would begin another.
    chooseCaret()
    const isUndone = beginLine()
    if (!isUndone) return
    isLineUndone = isUndone
    if (!(event instanceof KeyboardEvent) || event.key !== 'Enter') return
    event.preventDefault()
    event.stopPropagation()
  }

  /** The first letter can come without its `keydown`, which has led into the text. */
  function press(key: KeyboardEvent): void {
    const selectsAll = hasModifier(key) && plainKeyOf(key) === 'a'
    if (writes(key)) write(key)
    else if (isTextWritten.value && (selectsAll || moveKeys.test(key.key))) chooseCaret()
  }

  /** A click beside the text goes to the nearest line. One on a box to tick leaves the caret where it is. */
  function click({ target }: PointerEvent): void {
    if (fieldAt(target) || !(target as Element).closest('[contenteditable]')) chooseCaret()
  }

  return { write, press, click }
}
