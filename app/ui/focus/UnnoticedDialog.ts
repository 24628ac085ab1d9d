import { letterOf } from './fields'
import { isWritingAbove } from './writing'

/** Milliseconds that pass until somebody sees a dialog that they did not ask for, or looks up from their typing. */
const UNTIL_NOTICED = 1000

/**
 * A dialog that has opened by itself over a text. Whoever writes without looking goes on for a while, and that is for the
 * text. The times of the keys tell: a busy window may hear of them much later.
 */
export class UnnoticedDialog {
  private drawnAt = Infinity
  private noticedAt = Infinity

  constructor(
    /** What was typed for the text. */
    readonly typed: KeyboardEvent[],
  ) {
    // It is drawn in the first frame, and stands there in the second.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        this.drawnAt = performance.now()
        this.noticedAt = this.drawnAt + UNTIL_NOTICED
      }),
    )
  }

  get isNoticed(): boolean {
    return performance.now() > this.noticedAt
  }

  /** Keeps the key if it was typed for the text. Other keys are for the dialog, and so are letters if it has a field. */
  takes(key: KeyboardEvent): boolean {
    const isWriting = letterOf(key) !== null || key.key === 'Enter' || key.key === 'Backspace'
    if (!isWriting || key.timeStamp > (isWritingAbove() ? this.drawnAt : this.noticedAt)) return false
    this.typed.push(key)
    if (this.noticedAt < Infinity) this.noticedAt = Math.max(this.noticedAt, key.timeStamp + UNTIL_NOTICED)
    return true
  }

  /** Enter or a blank alone was meant for the dialog after all. */
  takeAnswer(): KeyboardEvent | undefined {
    return this.typed.some(key => letterOf(key)?.trim()) ? undefined : this.typed.splice(0)[0]
  }
}
