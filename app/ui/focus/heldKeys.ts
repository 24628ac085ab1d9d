import { nextTick } from 'vue'
import { isWriting, letterOf } from './fields'
import { HeldPress } from './HeldPress'
import { isOfBrowser, isShortcut, pressAgain, textOf } from './pressAgain'
import { noteTyping, reaction } from './typing'
import type { UnnoticedDialog } from './UnnoticedDialog'
import {
  expectedText,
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

interface TypedAhead {
  text: ExpectedText
  keys: KeyboardEvent[]
}

const held: (KeyboardEvent | HeldPress)[] = []
/** What was typed for a text that takes longer than keys are held back. Clicks and other keys no longer wait for it. */
let awaited: TypedAhead | null = null
/** How many texts have yet to take what was typed for them. */
let additions = 0
/** Dialogs that have opened by themselves, until somebody clicks or they close. */
const unnoticed = new Set<UnnoticedDialog>()
let holders = 0
/** How many choices have yet to open something. */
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
  try {
    return await action()
  } finally {
    void arrival().then(release)
  }
}

/** The same for a choice that may open a dialog, also a moment later. That dialog was asked for, and gets the keys. */
export async function openChosen(choose: () => Promise<void>, longestWait?: number): Promise<void> {
  choices++
  try {
    await typeAhead(choose, longestWait)
  } finally {
    choices--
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
  if (awaited && isTextAwaited()) {
    key.preventDefault()
    awaited.keys.push(key)
    return true
  }
  const isBehindOthers = key.isTrusted && held.length > 0
  if (!isBehindOthers && returnToText()) return true
  if (!isBehindOthers && !firstText && !isTextOnItsWay()) return false
  holdKey(key)
  void whenArrived().then(holdKeys(LONGEST_ARRIVAL))
  return true
}

function holdKeys(longestWait = LONGEST_ACTION): () => void {
  holders++
  window.addEventListener('keydown', holdKey, { capture: true })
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

/** Whether a choice has yet to open something. The keys since then are for that. */
export function isChoiceAwaited(): boolean {
  return choices > 0
}

/** Whether something that was typed is not written anywhere yet. */
export function areKeysHeld(): boolean {
  return held.length > 0 || additions > 0 || Boolean(awaited?.keys.length) || window.earlyKeys !== undefined
}

/**
 * The window closes. What was typed for a text that is still to come is kept for it, without waiting any longer. It is
 * kept in one piece, since only its first line can be a title.
 */
export function keepHeldKeys(): void {
  if (awaited && held.length === 0) void addToText(awaited)
}

/** Resolves when no shortcut waits any more that may open a page. What was typed after it is for that. */
export async function whenShortcutsPressed(): Promise<void> {
  while (isShortcutHeld()) await pause(LOOK_AGAIN)
}

export function isShortcutHeld(): boolean {
  const early = window.earlyKeys?.keys ?? []
  return [...held, ...early].some(key => key instanceof KeyboardEvent && isShortcut(key))
}

/** Resolves when all that was typed is where it belongs, or waits for its text. */
export async function whenKeysPressed(): Promise<void> {
  while (held.length > 0) await pause(LOOK_AGAIN)
}

/**
 * A dialog has opened by itself. It makes way for those who type without looking, and they go on as if it were not
 * there.
 */
export function mindTyping(dialog: UnnoticedDialog, closed: Promise<void>): void {
  unnoticed.add(dialog)
  void closed.then(() => unnoticed.delete(dialog))
  window.addEventListener('keydown', holdFromDialog, { capture: true })
  window.addEventListener('pointerdown', () => unnoticed.clear(), { capture: true, once: true })
}

function holdFromDialog(event: KeyboardEvent): void {
  if (!event.isTrusted || !dialogOver(event)) return
  holdKey(event)
  void pressHeldKeys()
}

/** The dialog that nobody had seen yet when the key was pressed. */
function dialogOver(key: KeyboardEvent): UnnoticedDialog | undefined {
  return [...unnoticed].findLast(dialog => dialog.isTypedOver(key))
}

/**
 * A shortcut waits only for what was typed before it. Those of the clipboard and of undo never do, since only the
 * browser can do what they mean.
 */
export function holdKey(event: KeyboardEvent): void {
  if (!event.isTrusted || event.isComposing || event.key === 'Process' || isOfBrowser(event)) return
  if (isShortcut(event) && held.length === 0 && !dialogOver(event)) return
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
  // What is typed meanwhile comes behind them.
  window.addEventListener('keydown', holdKey, { capture: true })
  try {
    await pressInOrder()
  } finally {
    isPressing = false
    if (holders === 0) window.removeEventListener('keydown', holdKey, { capture: true })
  }
}

async function pressInOrder(): Promise<void> {
  // One of these keys, such as Enter, may begin another action that holds back the rest.
  while (holders === 0 && held.length > 0) {
    const next = held[0]!
    const dialog = next instanceof KeyboardEvent && dialogOver(next)
    if (dialog) {
      await passDialog(dialog)
      continue
    }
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
    else pressAgain(next)
    // Editors read a letter from the page in this pause. Nothing else can come between two of them.
    await (isLetter ? nextTick() : reaction())
  }
}

/** Enter or a blank alone is meant for the dialog after all, once that can have been seen. */
async function passDialog(dialog: UnnoticedDialog): Promise<void> {
  const isAnswer = () => held.every(key => key instanceof KeyboardEvent && dialog.isAnswer(key))
  while (isAnswer() && !dialog.isNoticed && unnoticed.has(dialog)) await pause(LOOK_AGAIN)
  if (!unnoticed.delete(dialog)) return
  if (!isAnswer()) {
    await dialog.makeWay()
    return arrival()
  }
  const [answer] = held.splice(0) as KeyboardEvent[]
  if (document.activeElement instanceof HTMLButtonElement) document.activeElement.click()
  else pressAgain(answer!)
}

function arrival(): Promise<void> {
  return Promise.race([whenArrived(), pause(LONGEST_ARRIVAL)])
}

function keepForText(key: KeyboardEvent): void {
  awaited ??= awaitText(expectedText()!)
  awaited.keys.push(key)
}

/** What was typed for a text belongs to it, also when the person has gone to another page before it came. */
function awaitText(text: ExpectedText): TypedAhead {
  const typed: TypedAhead = { text, keys: [] }
  void whenAwaitedTextHasCaret(LONGEST_LOAD).then(isThere => {
    awaited = null
    if (!isThere) return addToText(typed)
    held.unshift(...typed.keys)
    return pressHeldKeys()
  })
  return typed
}

async function addToText({ text, keys }: TypedAhead): Promise<void> {
  if (keys.length === 0) return
  additions++
  try {
    await text.add(textOf(keys.splice(0)))
  } finally {
    additions--
  }
}

function pause(milliseconds: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds))
}
