import { hasModifier, isWriting } from './fields'
import { HeldPress } from './HeldPress'
import {
  expectedText,
  isTextAwaited,
  isTextOnItsWay,
  returnToText,
  whenArrived,
  whenAwaitedTextHasCaret,
  type ExpectedText,
} from './writing'

/** Milliseconds. If nothing has opened by then, the keys are released, so that a failure never blocks the keyboard. */
const LONGEST_WAIT = 5000

/** Milliseconds. If a text is there and its editor has not come by then, it does not come at all. */
const LONGEST_LOAD = 30_000

const held: (KeyboardEvent | HeldPress)[] = []
/** What was typed for a text that takes longer than keys are held back. Clicks and other keys no longer wait for it. */
const forText: KeyboardEvent[] = []
/** How many texts do not have yet what was typed for them. */
let unwritten = 0
let holders = 0
/** From the moment in which a held click began until the browser has told all of it. */
let isPressHeld = false

/**
 * Runs an action that opens something, and keeps the keys that are typed until it is open. Clicks wait in the same
 * queue: one that overtook the keys would send them elsewhere.
 *
 * Example: Ctrl+N makes a new page, which takes a moment. Somebody types "Trip" at once. The four letters are held back
 * here and then written into the new page, not into the old one.
 */
export async function typeAhead<Result>(action: () => Promise<Result>, longestWait = LONGEST_WAIT): Promise<Result> {
  const release = holdKeys(longestWait)
  try {
    return await action()
  } finally {
    void whenArrived().then(release)
  }
}

/**
 * Passes a key to the text of the active tab, also if that is still loading. Called for letters that are typed while no
 * field has the focus.
 */
export function giveToText(key: KeyboardEvent): boolean {
  if (forText.length > 0 && isTextAwaited()) {
    key.preventDefault()
    forText.push(key)
    return true
  }
  const isBehindOthers = key.isTrusted && held.length + forText.length > 0
  if (!isBehindOthers && returnToText()) return true
  if (!isBehindOthers && !isTextOnItsWay()) return false
  hold(key)
  void whenArrived().then(holdKeys())
  return true
}

function holdKeys(longestWait = LONGEST_WAIT): () => void {
  holders++
  window.addEventListener('keydown', hold, { capture: true })
  for (const name of partsOfClick) window.addEventListener(name, holdClick, { capture: true })
  const giveUp = setTimeout(release, longestWait)
  let isReleased = false

  function release(): void {
    if (isReleased) return
    isReleased = true
    clearTimeout(giveUp)
    holders--
    void pressHeldKeys()
  }
  return release
}

/** Whether something that was typed is not written anywhere yet. */
export function areKeysHeld(): boolean {
  return held.length > 0 || unwritten > 0
}

/**
 * Shortcuts are not held back, since they do not depend on the focus. Two kinds are, since they depend on what was
 * typed before: those that move the caret, and Enter, which with Alt opens what was searched for beside the page.
 */
function hold(event: KeyboardEvent): void {
  const isShortcut = hasModifier(event) && event.key !== 'Enter' && !caretMoveOf(event)
  if (!event.isTrusted || event.isComposing || isShortcut) return
  event.preventDefault()
  event.stopImmediatePropagation()
  held.push(event)
}

const partsOfClick = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const

/** A click that had begun before anything was held back goes on as it is. */
function holdClick(event: MouseEvent): void {
  if (!event.isTrusted) return
  if (event.type === 'pointerdown') isPressHeld = event.button === 0 && (holders > 0 || held.length > 0)
  if (!isPressHeld) return
  // Without this the rest of the click would not come at all.
  if (!event.type.startsWith('pointer')) event.preventDefault()
  event.stopImmediatePropagation()
  // Of a double-click the first click is enough: what opens by it must not get the second.
  if (event.type === 'mousedown' && event.detail < 2) held.push(new HeldPress(event))
  // The click comes in the same breath.
  if (event.type === 'mouseup') setTimeout(() => (isPressHeld = false))
}

async function pressHeldKeys(): Promise<void> {
  // One of these keys, such as Enter, may begin another action that holds back the rest.
  while (holders === 0 && held.length > 0) {
    const next = held.shift()!
    if (next instanceof HeldPress) next.repeat()
    else if (isTextAwaited()) keepForText(next)
    else pressAgain(next)
    // Between real keys the window has time to react, so the same is given here.
    await new Promise(resolve => setTimeout(resolve))
  }
  if (holders === 0) window.removeEventListener('keydown', hold, { capture: true })
}

function keepForText(key: KeyboardEvent): void {
  forText.push(key)
  if (forText.length === 1) void writeWhenThere(expectedText()!)
}

/** What was typed for a text belongs to it, also when the person has gone to another page before it came. */
async function writeWhenThere({ add }: ExpectedText): Promise<void> {
  unwritten++
  try {
    const isThere = await whenAwaitedTextHasCaret(LONGEST_LOAD)
    const keys = forText.splice(0)
    if (!isThere) return await add(textOf(keys))
    held.unshift(...keys)
    window.addEventListener('keydown', hold, { capture: true })
    void pressHeldKeys()
  } finally {
    unwritten--
  }
}

function textOf(keys: KeyboardEvent[]): string {
  return keys.reduce((text, { key }) => {
    if (key === 'Backspace') return text.slice(0, -1)
    return text + (key === 'Enter' ? '\n' : key.length === 1 ? key : '')
  }, '')
}

/**
 * Repeats a key at the element that has the focus now. The browser writes no letter for an event that a script sends,
 * so that is done here too.
 */
function pressAgain(key: KeyboardEvent): void {
  const target = document.activeElement ?? document.body
  if (!target.dispatchEvent(new KeyboardEvent('keydown', key))) return
  // Without a focused field, `execCommand` would write at the last caret, which can be in a page behind an open dialog,
  // and would move the focus there.
  if (!isWriting()) return
  if (key.key.length === 1) document.execCommand('insertText', false, key.key)
  if (key.key === 'Backspace') document.execCommand('delete')
  const move = caretMoveOf(key)
  if (move) getSelection()?.modify(key.shiftKey ? 'extend' : 'move', ...move)
}

/** Direction and distance, as `Selection.modify` takes them. Null for a key that does not move the caret. */
function caretMoveOf({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): [string, string] | null {
  if (altKey || metaKey) return null
  const letters = ctrlKey ? 'word' : 'character'
  const line = ctrlKey ? 'documentboundary' : 'lineboundary'
  const moves: Partial<Record<string, [string, string]>> = {
    ArrowLeft: ['left', letters],
    ArrowRight: ['right', letters],
    ArrowUp: ['backward', 'line'],
    ArrowDown: ['forward', 'line'],
    Home: ['backward', line],
    End: ['forward', line],
  }
  return moves[key] ?? null
}
