import { typeAhead } from './heldKeys'

let isMaking = false

/**
 * For whatever begins something new: one press makes one, and what is typed meanwhile goes where it leads. The second
 * click of a double-click and a key that is still held want no other one.
 */
export async function makeOne(make: () => unknown): Promise<void> {
  if (isMaking) return
  isMaking = true
  dropRestOfPress()
  try {
    await typeAhead(async () => void (await make()))
  } finally {
    isMaking = false
  }
}

/** What made the new thing may be gone already: the rest would reach whatever has appeared under the pointer. */
function dropRestOfPress(): void {
  const listening = new AbortController()
  function drop(event: MouseEvent | KeyboardEvent): void {
    if (!event.isTrusted) return
    const isRest = event instanceof KeyboardEvent ? event.repeat : event.detail > 1
    if (!isRest) return listening.abort()
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const options = { capture: true, signal: listening.signal }
  for (const kind of ['mousedown', 'click', 'dblclick', 'keydown'] as const)
    window.addEventListener(kind, drop, options)
}
