import { createTurns } from '@/shared/timing'
import type { TabHistoryEntry } from './TabHistoryEntry'
import type { TabsState } from './tabsState'

const MAX_LENGTH = 200

/** The steps that the back and forward buttons walk. */
export function createTabHistory({ history, historyIndex }: TabsState) {
  let restarts = 0
  const inTurn = createTurns()

  function add(entry: TabHistoryEntry): void {
    history.value = [...history.value.slice(0, historyIndex.value + 1), entry].slice(-MAX_LENGTH)
    historyIndex.value = history.value.length - 1
  }

  /** The tabs of a restored layout have new ids, so earlier steps would name tabs that do not exist any more. */
  function restart(first?: TabHistoryEntry): void {
    restarts++
    history.value = first ? [first] : []
    historyIndex.value = history.value.length - 1
  }

  async function stepBackward(): Promise<void> {
    const current = history.value[historyIndex.value]
    const previous = history.value[historyIndex.value - 1]
    if (!current || !previous) return

    const restartsBefore = restarts
    await current.backward?.()
    if (restarts !== restartsBefore) return continueWith(current, 0)
    if (previous.shouldCallForward) await previous.forward?.()
    historyIndex.value--
  }

  async function stepForward(): Promise<void> {
    const next = history.value[historyIndex.value + 1]
    if (!next) return

    const restartsBefore = restarts
    await next.forward?.()
    if (restarts !== restartsBefore) return continueWith(next, 1)
    historyIndex.value++
  }

  /**
   * A step to another vault restarts the history while it runs. That step is kept in the new one, so that the person
   * can go back.
   */
  function continueWith(entry: TabHistoryEntry, index: number): void {
    history.value = [...history.value.slice(0, 1), entry]
    historyIndex.value = index
  }

  // A second press waits until the first step is done.
  return { add, restart, backward: () => inTurn(stepBackward), forward: () => inTurn(stepForward) }
}
