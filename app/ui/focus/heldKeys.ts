import { hasModifier, isWriting } from './fields'
import { isTextOnItsWay, returnToText, whenArrived } from './writing'

/** Milliseconds. Whatever has not come by then will not, and its keys must not stay away from everything else. */
const LONGEST_WAIT = 5000

const held: KeyboardEvent[] = []
let holders = 0

/**
 * What is typed during an action belongs to where that leads. It can take a moment, and people type on meanwhile: their
 * keys wait, and then go to whoever has the focus.
 */
export async function typeAhead<Result>(action: () => Promise<Result>): Promise<Result> {
  const release = holdKeys()
  try {
    return await action()
  } finally {
    void whenArrived().then(release)
  }
}

/** For a letter that nobody else takes: the shown page gets it, also when its text is still on its way. */
export function giveToText(key: KeyboardEvent): boolean {
  if (returnToText()) return true
  if (!isTextOnItsWay()) return false
  hold(key)
  void whenArrived().then(holdKeys())
  return true
}

function holdKeys(): () => void {
  holders++
  window.addEventListener('keydown', hold, { capture: true })
  const giveUp = setTimeout(release, LONGEST_WAIT)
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

/** A shortcut means the window, wherever the focus is. */
function hold(event: KeyboardEvent): void {
  if (!event.isTrusted || event.isComposing || hasModifier(event)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  held.push(event)
}

async function pressHeldKeys(): Promise<void> {
  // One of these keys may begin to hold the others again.
  while (holders === 0 && held.length > 0) {
    pressAgain(held.shift()!)
    // What a key has begun goes on before the next one, as between real keys.
    await new Promise(resolve => setTimeout(resolve))
  }
  if (holders === 0) window.removeEventListener('keydown', hold, { capture: true })
}

/** The browser writes nothing for a key that a script presses. */
function pressAgain(key: KeyboardEvent): void {
  const target = document.activeElement ?? document.body
  if (!target.dispatchEvent(new KeyboardEvent('keydown', key))) return
  // The browser would write where the caret was last: in the page behind a dialog, which then has the focus again.
  if (!isWriting()) return
  if (key.key.length === 1) document.execCommand('insertText', false, key.key)
  if (key.key === 'Backspace') document.execCommand('delete')
}
