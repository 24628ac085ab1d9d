import { nextTick } from 'vue'
import { hasModifier, isWriting, letterOf } from './fields'
import { HeldPress } from './HeldPress'
import { isAnswering, noteTyping, reaction } from './typing'
import { UnnoticedDialog } from './UnnoticedDialog'
import {
  expectedText,
  fieldOfPage,
  focusBehind,
  isTextAwaited,
  isTextOnItsWay,
  returnToText,
  whenArrived,
  whenAwaitedTextHasCaret,
  type ExpectedText,
} from './writing'

/** Milliseconds. If the action has not ended by then, the keys are released, so that a failure never blocks them. */
const LONGEST_ACTION = 30_000

/** Milliseconds. What an action has opened gets the focus by then, or what is typed goes to the text of its tab. */
const LONGEST_ARRIVAL = 5000

/** Milliseconds. */
const LOOK_AGAIN = 50

/** Milliseconds. If a text is there and its editor has not come by then, it does not come at all. */
const LONGEST_LOAD = 30_000

const held: (KeyboardEvent | HeldPress)[] = []
/** What was typed for a text that takes longer than keys are held back. Clicks and other keys no longer wait for it. */
const forText: KeyboardEvent[] = []
/** What was typed for texts that do not have it yet. */
interface Unwritten {
  keys: KeyboardEvent[]
  /** Ends the wait for the text. */
  stop: () => void
}
const unwritten = new Set<Unwritten>()
let unnoticed: UnnoticedDialog | null = null
let holders = 0
/** How many actions that a key or click began have yet to open something. */
let choices = 0
/** From the moment in which a held click began until the browser has told all of it. */
let isPressHeld = false
/** Until the window knows which text it will show first. */
let firstText: Promise<unknown> | null = null
let isPressing = false

/**
 * Runs an action that opens something, and keeps the keys that are typed until it is open. Clicks wait in the same
 * queue: one that overtook the keys would send them elsewhere.
 *
 * Example: Ctrl+N makes a new page, which takes a moment. Somebody types "Trip" at once. The four letters are held back
 * here and then written into the new page, not into the old one.
 */
export async function typeAhead<Result>(action: () => Promise<Result>, longestWait = LONGEST_ACTION): Promise<Result> {
  const release = holdKeys(longestWait)
  const isChoice = isAnswering()
  if (isChoice) choices++
  try {
    return await action()
  } finally {
    if (isChoice) choices--
    void Promise.race([whenArrived(), pause(LONGEST_ARRIVAL)]).then(release)
  }
}

/**
 * Takes over what was typed before the application was there. Letters wait for `opened`, when the window knows what it
 * shows.
 */
export function takeEarlyKeys(opened: Promise<unknown>): void {
  firstText = opened.finally(() => (firstText = null))
  held.push(...(window.earlyKeys?.end() ?? []))
  holdKeys()()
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
  if (!isBehindOthers && !firstText && !isTextOnItsWay()) return false
  hold(key)
  void whenArrived().then(holdKeys(LONGEST_ARRIVAL))
  return true
}

function holdKeys(longestWait = LONGEST_ACTION): () => void {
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

/** Whether a key or click has yet to open what it was for. The keys since then are for that. */
export function isChoiceAwaited(): boolean {
  return choices > 0
}

/** Whether something that was typed is not written anywhere yet. */
export function areKeysHeld(): boolean {
  return held.length > 0 || [...unwritten].some(({ keys }) => keys.length > 0) || window.earlyKeys !== undefined
}

/** The window closes. What was typed for a text that is still to come is kept for it, without waiting any longer. */
export function keepHeldKeys(): void {
  for (const { stop } of unwritten) stop()
}

/** Resolves when no shortcut waits any more that may open a page. What was typed after it is for that. */
export async function whenShortcutsPressed(): Promise<void> {
  while (isShortcutHeld()) await pause(LOOK_AGAIN)
}

export function isShortcutHeld(): boolean {
  const early = window.earlyKeys?.keys ?? []
  return [...held, ...early].some(key => key instanceof KeyboardEvent && isShortcut(key))
}

/** What is typed for a text when a dialog opens by itself is written there once that has closed. */
export async function keepFromDialog(closed: Promise<void>): Promise<void> {
  const text = expectedText()
  const isOpening = holders > 0
  const field = fieldOfPage()
  const isTextInUse =
    held.some(key => key instanceof KeyboardEvent && letterOf(key)?.trim()) || field !== null || isTextOnItsWay()
  if (!isOpening && !(text && isTextInUse)) return
  const dialog = new UnnoticedDialog(held.splice(0).filter(key => key instanceof KeyboardEvent))
  unnoticed = dialog
  const listening = new AbortController()
  const end = () => {
    if (unnoticed === dialog) unnoticed = null
    listening.abort()
  }
  const options = { capture: true, signal: listening.signal }
  window.addEventListener('pointerdown', end, options)
  window.addEventListener('keydown', keepFromUnnoticed, options)
  void closed.then(end)
  const isClosed = closed.then(async () => {
    // What is typed from now on follows it.
    const release = dialog.typed.length > 0 ? holdKeys() : () => {}
    await whenArrived()
    setTimeout(release)
    return true
  })
  void writeWhen(isClosed, dialog.typed, isOpening ? expectedText : () => text, field).then(end)

  while (!dialog.isNoticed && !listening.signal.aborted) await pause(LOOK_AGAIN)
  const answer = listening.signal.aborted ? undefined : dialog.takeAnswer()
  if (!answer) return
  end()
  if (document.activeElement instanceof HTMLButtonElement && !isShortcut(answer)) document.activeElement.click()
  else pressAgain(answer)
}

function keepFromUnnoticed(event: KeyboardEvent): void {
  if (!event.isTrusted || event.isComposing || isOfBrowser(event) || !unnoticed?.takes(event)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  noteTyping()
}

/**
 * A shortcut waits only for what was typed before it. Those of the clipboard and of undo never do, since only the
 * browser can do what they mean.
 */
function hold(event: KeyboardEvent): void {
  if (!event.isTrusted || event.isComposing || event.key === 'Process' || isOfBrowser(event)) return
  if (isShortcut(event) && held.length === 0) return
  event.preventDefault()
  event.stopImmediatePropagation()
  held.push(event)
  if (letterOf(event) !== null) noteTyping()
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
  if (isPressing) return
  isPressing = true
  try {
    await pressInOrder()
  } finally {
    isPressing = false
    if (holders === 0) window.removeEventListener('keydown', hold, { capture: true })
  }
}

async function pressInOrder(): Promise<void> {
  // One of these keys, such as Enter, may begin another action that holds back the rest.
  while (holders === 0 && held.length > 0) {
    const next = held[0]!
    const isLetter = next instanceof KeyboardEvent && letterOf(next) !== null
    if (isLetter && firstText && !isWriting()) {
      await firstText
      await whenArrived()
      continue
    }
    // Other keys may be meant for what the letters before them have opened, such as a menu.
    if (!isLetter) await reaction()
    if (holders > 0 || held[0] !== next) continue
    held.shift()
    if (next instanceof HeldPress) next.repeat()
    else if (isTextAwaited() && !isShortcut(next)) keepForText(next)
    else if (!unnoticed?.takes(next)) pressAgain(next)
    // Editors read a letter from the page in this pause. Nothing else can come between two of them.
    await (isLetter ? nextTick() : reaction())
  }
}

function pause(milliseconds: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds))
}

function keepForText(key: KeyboardEvent): void {
  forText.push(key)
  const text = expectedText()
  if (forText.length === 1) void writeWhen(whenAwaitedTextHasCaret(LONGEST_LOAD), forText, () => text)
}

/** What was typed for a text belongs to it, also when the person has gone to another page before it came. */
async function writeWhen(
  hasCaret: Promise<boolean>,
  typed: KeyboardEvent[],
  findText: () => ExpectedText | null,
  field: HTMLElement | null = null,
): Promise<void> {
  const entry: Unwritten = { keys: typed, stop: () => {} }
  const stopped = new Promise<'stopped'>(resolve => (entry.stop = () => resolve('stopped')))
  unwritten.add(entry)
  try {
    const outcome = await Promise.race([hasCaret, stopped])
    const text = findText()
    if (text && outcome === 'stopped') await writeBehind(typed, text, field)
    const keys = (entry.keys = typed.splice(0))
    if (text && outcome !== true) return await text.add(textOf(keys))
    held.unshift(...keys)
    window.addEventListener('keydown', hold, { capture: true })
    void pressHeldKeys()
  } finally {
    unwritten.delete(entry)
  }
}

/** Writes in an open text, whatever lies above it, also what is typed meanwhile. Keys are left if there is no such text. */
async function writeBehind(keys: KeyboardEvent[], { place }: ExpectedText, field: HTMLElement | null): Promise<void> {
  while (keys.length > 0) {
    // Enter may wait until a date in the line has been read.
    while (holders > 0) await pause(LOOK_AGAIN)
    field = await focusBehind(place, field)
    if (!field) return
    const key = keys.shift()!
    pressAgain(key)
    await (letterOf(key) === null ? reaction() : nextTick())
  }
}

function textOf(keys: KeyboardEvent[]): string {
  return keys.reduce((text, key) => {
    if (key.key === 'Backspace') return text.slice(0, -1)
    return text + (key.key === 'Enter' ? '\n' : (letterOf(key) ?? ''))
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
  const letter = letterOf(key)
  if (letter !== null) document.execCommand('insertText', false, letter)
  if (key.key === 'Backspace') document.execCommand('delete')
  const move = caretMoveOf(key)
  if (move) getSelection()?.modify(key.shiftKey ? 'extend' : 'move', ...move)
}

function isShortcut(event: KeyboardEvent): boolean {
  return hasModifier(event) && letterOf(event) === null && event.key !== 'Enter' && !caretMoveOf(event)
}

/** Copy, paste, cut, select all, undo and redo. */
function isOfBrowser({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && !altKey && /^[acvxyz]$/i.test(key)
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
