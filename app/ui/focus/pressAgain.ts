import { plainKeyOf } from '@/shared/plainKeyOf'
import { hasModifier, isWriting, letterOf } from './fields'

/**
 * Repeats a key at the element that has the focus now. The browser writes no letter for an event that a script sends,
 * so that is done here too.
 */
export function pressAgain(key: KeyboardEvent): void {
  const target = document.activeElement ?? document.body
  if (!target.dispatchEvent(new KeyboardEvent('keydown', key))) return
  // Without a focused field, `execCommand` would write at the last caret, which can be in a page behind an open dialog,
  // and would move the focus there.
  if (!isWriting()) return
  const letter = letterOf(key)
  if (letter !== null) document.execCommand('insertText', false, letter)
  if (key.key === 'Backspace') {
    if (key.ctrlKey && getSelection()?.isCollapsed) getSelection()?.modify('extend', 'backward', 'word')
    document.execCommand('delete')
  }
  const move = caretMoveOf(key)
  if (move) getSelection()?.modify(key.shiftKey ? 'extend' : 'move', ...move)
}

export function isShortcut(event: KeyboardEvent): boolean {
  return hasModifier(event) && letterOf(event) === null && event.key !== 'Enter' && !caretMoveOf(event)
}

/** Copy, paste, cut, select all, undo and redo. */
export function needsBrowser(event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, altKey, shiftKey } = event
  return (ctrlKey || metaKey) && !altKey && (shiftKey ? /^[vz]$/ : /^[acvxyz]$/).test(plainKeyOf(event))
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
