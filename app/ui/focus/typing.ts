import { fieldAt, hasModifier, letterOf } from './fields'

declare global {
  interface Navigator {
    /** Only Chromium has it. */
    scheduling?: { isInputPending: () => boolean }
  }
}

/** Milliseconds without a letter. Whoever types without looking does not stop for so long. */
const PAUSE = 1000

/** Milliseconds. */
const LOOK_AGAIN = 100

let typedAt = -Infinity
/** The last key or click of any kind. */
let actedAt = -Infinity
let isActing = false

/** Called once, before the window shows anything. */
export function followTyping(): void {
  const options = { capture: true }
  document.addEventListener('input', event => event instanceof InputEvent && noteTyping(), options)
  document.addEventListener('keydown', noteKey, options)
  for (const name of ['pointerdown', 'pointerup', 'click']) document.addEventListener(name, noteDeed, options)
}

export function noteTyping(): void {
  typedAt = actedAt = performance.now()
}

function noteKey(event: KeyboardEvent): void {
  const field = fieldAt(event.target)
  if (event.isComposing || /^(?:Shift|Control|Alt|Meta)/.test(event.key) || (field && letterOf(event) !== null)) return
  const lastTyped = typedAt
  noteDeed()
  // In a page and its title Enter and the arrows choose from a menu, or are a part of the writing.
  const isPartOfText = field && !(field instanceof HTMLInputElement) && !hasModifier(event) && event.key !== 'Escape'
  if (isPartOfText) typedAt = lastTyped
}

function noteDeed(): void {
  typedAt = -Infinity
  actedAt = performance.now()
  isActing = true
  void reaction().then(() => (isActing = false))
}

/** The window reacts, but none of the work that waits in it goes first: while a folder is imported, that is seconds. */
export function reaction(): Promise<void> {
  if ('scheduler' in window) return scheduler.postTask(() => {}, { priority: 'user-blocking' })
  return new Promise(resolve => setTimeout(resolve))
}

/** Whether what happens now is the answer to a key or click that writes nothing. */
export function isAnswering(): boolean {
  return isActing
}

export function isTyping(): boolean {
  return isRecent(typedAt)
}

export async function whenNobodyTypes(): Promise<void> {
  while (isRecent(actedAt)) await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN))
}

/** While a folder is imported, for example, keys can wait for seconds until the window hears of them. */
function isRecent(time: number): boolean {
  return performance.now() - time < PAUSE || navigator.scheduling?.isInputPending() === true
}
