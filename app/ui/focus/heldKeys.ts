import { nextTick } from 'vue'
import { letterOf } from './fields'
import { isShortcut, needsBrowser, pressAgain } from './pressAgain'
import { noteTyping, reaction } from './typing'
import { isTextOnItsWay, returnToText, whenArrived } from './writing'

/**
 * Milliseconds. If the action has not ended by then, the keys are released, so that a failure never blocks them. Only a
 * text that is on its way is waited for longer: an import can take minutes to bring it.
 */
const LONGEST_ACTION = 30_000

const held: KeyboardEvent[] = []
let holders = 0
/** How many choices have yet to open something. */
let choices = 0
let isPressing = false

/**
 * Runs an action that opens something, and keeps the keys that are typed until it is open.
 *
 * Example: Ctrl+N makes a new page, which takes a moment. Somebody types "Trip" at once. The four letters are held back
 * here and then written into the new page, not into the old one.
 */
export async function typeAhead<Result>(action: () => Promise<Result>, longestWait = LONGEST_ACTION): Promise<Result> {
  const release = holdKeys(longestWait)
  try {
    return await action()
  } finally {
    void whenArrived().then(release)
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

/** Takes over what was typed before the application was there. It waits until the window knows what it shows. */
export function takeEarlyKeys(opened: Promise<unknown>): void {
  held.push(...(window.earlyKeys?.end() ?? []))
  void typeAhead(() => opened)
}

/**
 * Passes a key to the text of the active tab, also if that is still loading. Called for letters that are typed while no
 * field has the focus.
 */
export function giveToText(key: KeyboardEvent): boolean {
  const isBehindOthers = key.isTrusted && held.length > 0
  if (!isBehindOthers && returnToText()) return true
  if (!isBehindOthers && !isTextOnItsWay()) return false
  holdKey(key)
  void whenArrived().then(holdKeys(LONGEST_ACTION))
  return true
}

function holdKeys(longestWait: number): () => void {
  holders++
  window.addEventListener('keydown', holdKey, { capture: true })
  // It would lead them elsewhere.
  window.addEventListener('pointerdown', writeHeldKeys, { capture: true })
  const giveUp = setInterval(() => isTextOnItsWay() || release(), longestWait)
  let isReleased = false

  function release(): void {
    if (isReleased) return
    isReleased = true
    clearInterval(giveUp)
    holders--
    void pressHeldKeys()
  }
  return release
}

/** Whether letters wait for their place, and would be lost if the window closed. */
export function areLettersHeld(): boolean {
  return held.some(key => letterOf(key) !== null)
}

/** Whether a choice has yet to open something. The keys since then are for that. */
export function isChoiceAwaited(): boolean {
  return choices > 0
}

/** For the letter with which something new begins. It may have waited already, ahead of those that still do. */
export function holdFirst(letter: KeyboardEvent): void {
  letter.preventDefault()
  letter.stopImmediatePropagation()
  held.unshift(letter)
  noteTyping()
}

/**
 * A shortcut waits only for what was typed before it. Those of the clipboard and of undo never do, since only the
 * browser can do what they mean.
 */
function holdKey(event: KeyboardEvent): void {
  if (!event.isTrusted || event.isComposing || event.key === 'Process' || needsBrowser(event)) return
  if (isShortcut(event) && held.length === 0) return
  event.preventDefault()
  event.stopImmediatePropagation()
  held.push(event)
  if (letterOf(event) !== null) noteTyping()
}

async function pressHeldKeys(): Promise<void> {
  if (isPressing) return
  isPressing = true
  // One of these keys, such as Enter, may begin another action that holds back the rest.
  while (holders === 0 && held.length > 0) {
    const next = held.shift()!
    pressAgain(next)
    // Editors read a letter from the page in this pause. Nothing else can come between two of them.
    if (letterOf(next) === null) await reaction()
    // What a letter opens, such as the field after "[[", has the focus some steps later.
    else for (let step = 0; step < 3; step++) await nextTick()
  }
  isPressing = false
  if (holders > 0) return
  window.removeEventListener('keydown', holdKey, { capture: true })
  window.removeEventListener('pointerdown', writeHeldKeys, { capture: true })
}

/** Before the text is there they would be lost, or mean something else. */
function writeHeldKeys(): void {
  if (isTextOnItsWay()) return
  for (const key of held.splice(0)) pressAgain(key)
}
