import { hasModifier } from './fields'
import { whenArrived } from './writing'

/** Milliseconds. Whatever has not come by then will not, and its keys must not stay away from everything else. */
const LONGEST_WAIT = 5000

let held: KeyboardEvent[] = []
let holders = 0

/**
 * An action can take a moment to lead somewhere, and people type on meanwhile. Their keys wait until the function that
 * this returns is called, and then go to whoever has the focus.
 */
export function holdKeys(): () => void {
  if (holders++ === 0) window.addEventListener('keydown', hold, { capture: true })
  const giveUp = setTimeout(release, LONGEST_WAIT)
  let isReleased = false

  function release(): void {
    if (isReleased) return
    isReleased = true
    clearTimeout(giveUp)
    if (--holders === 0) pressHeldKeys()
  }
  return release
}

/** What is typed during an action belongs to where that leads. */
export async function typeAhead<Result>(action: () => Promise<Result>): Promise<Result> {
  const release = holdKeys()
  try {
    return await action()
  } finally {
    void whenArrived().then(release)
  }
}

/** A shortcut means the window, wherever the focus is. */
function hold(event: KeyboardEvent): void {
  if (event.isComposing || hasModifier(event)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  held.push(event)
}

/** One of these keys may begin to hold the others again. */
function pressHeldKeys(): void {
  window.removeEventListener('keydown', hold, { capture: true })
  const keys = held
  held = []
  for (const key of keys) pressAgain(key)
}

/** The browser writes nothing for a key that a script presses. */
function pressAgain(key: KeyboardEvent): void {
  const target = document.activeElement ?? document.body
  if (!target.dispatchEvent(new KeyboardEvent('keydown', key))) return
  if (key.key.length === 1) document.execCommand('insertText', false, key.key)
  if (key.key === 'Backspace') document.execCommand('delete')
}
