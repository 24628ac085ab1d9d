import { hasModifier, letterOf } from './fields'
import { focusedSince, isWritingAbove } from './writing'

/** Milliseconds that pass until somebody sees a dialog that they did not ask for, or looks up from their typing. */
const UNTIL_NOTICED = 1000
const LONGEST_DRAWING = 500

/**
 * A dialog that has opened by itself over a text. Whoever writes without looking goes on for a while, and that is for the
 * text. The times of the keys tell: a busy window may hear of them much later.
 */
export class UnnoticedDialog {
  private openedAt = 0
  private noticedAt = Infinity

  constructor(
    /** What was typed for the text. */
    readonly typed: KeyboardEvent[],
  ) {
    this.appear()
  }

  /** Also when another one opens above it before anybody has looked. */
  appear(): void {
    this.openedAt = performance.now()
    this.noticedAt = Infinity
    // It is drawn in the first frame, and stands there in the second. A window that is not in sight has no frames.
    requestAnimationFrame(() => requestAnimationFrame(() => this.stand()))
    setTimeout(() => this.stand(), LONGEST_DRAWING)
  }

  private stand(): void {
    if (this.noticedAt === Infinity) this.noticedAt = performance.now() + UNTIL_NOTICED
  }

  get isNoticed(): boolean {
    return performance.now() > this.noticedAt
  }

  /** Keeps the key if it was meant for the page. Others, such as Escape, are for the dialog, as is all typing in its field. */
  takes(key: KeyboardEvent): boolean {
    const isWriting = letterOf(key) !== null || key.key === 'Enter' || key.key === 'Backspace'
    if (!(isWriting || hasModifier(key)) || key.timeStamp > (isWritingAbove() ? focusedSince() : this.noticedAt))
      return false
    this.typed.push(key)
    if (this.noticedAt < Infinity) this.noticedAt = Math.max(this.noticedAt, key.timeStamp + UNTIL_NOTICED)
    return true
  }

  /** Enter or a blank alone was meant for the dialog after all, unless that was not there yet. */
  takeAnswer(): KeyboardEvent | undefined {
    const isAnswer = this.typed.every(key => !letterOf(key)?.trim() && key.timeStamp > this.openedAt)
    return isAnswer ? this.typed.splice(0)[0] : undefined
  }
}
