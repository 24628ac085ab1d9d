import { isAndroid } from '@/shared/platform'

/**
 * The keyboards of Android compose every word, in any language, until a blank follows, and keep to themselves the keys
 * that choose a spelling. So in a field there a composed word counts as typed: it is searched for at once, and an Enter
 * that arrives is meant for velnor. The editor's engine has to know what is being composed, or it would write twice.
 */
export function trustComposedWords(): void {
  if (!isAndroid()) return
  for (const type of ['compositionstart', 'keydown', 'input']) window.addEventListener(type, asTyped, { capture: true })
}

function asTyped(event: Event): void {
  if (event.target instanceof HTMLElement && event.target.isContentEditable) return
  // `v-model` would wait for the end of the word.
  if (event.type === 'compositionstart') event.stopImmediatePropagation()
  else Object.defineProperty(event, 'isComposing', { value: false })
}
