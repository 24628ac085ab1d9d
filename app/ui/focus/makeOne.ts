import { isOfSecondPress } from '../steadyClicks'
import { holdFirst, typeAhead } from './heldKeys'

let isMaking = false

/**
 * For buttons and keys that make something new, such as a page. A double-click, or a key that is held down, makes only
 * one. What is typed meanwhile is written into the new thing, behind the letter `typed` if that began it.
 */
export async function makeOne(make: () => unknown, typed?: KeyboardEvent): Promise<void> {
  if (isMaking) return
  isMaking = true
  dropRestOfPress()
  try {
    const made = typeAhead(async () => void (await make()))
    if (typed) holdFirst(typed)
    await made
  } finally {
    isMaking = false
  }
}

/**
 * Ignores the rest of a double-click or of a held key. The button may have gone by then, and the second click would hit
 * what appeared in its place.
 */
function dropRestOfPress(): void {
  const listening = new AbortController()
  function drop(event: MouseEvent | KeyboardEvent): void {
    if (!event.isTrusted) return
    const isRest = event instanceof KeyboardEvent ? event.repeat : isOfSecondPress(event)
    if (!isRest) return listening.abort()
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const options = { capture: true, signal: listening.signal }
  for (const kind of ['mousedown', 'click', 'dblclick', 'keydown'] as const)
    window.addEventListener(kind, drop, options)
}
