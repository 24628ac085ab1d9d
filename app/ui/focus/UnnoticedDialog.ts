import { hasModifier, isWriting, letterOf } from './fields'
import { focusedSince, isTextOnItsWay, isWritingAbove } from './writing'

/** Milliseconds that pass until somebody sees a dialog that they did not ask for, or looks up from their typing. */
const UNTIL_NOTICED = 1000
const LONGEST_DRAWING = 500

/** These, and keys that do nothing alone, are for the dialog in any case. */
const ofDialog = /^(?:Escape|Tab|Shift|Control|Alt|Meta|CapsLock|F\d+$)/

/**
 * A dialog that has opened by itself. Whoever writes without looking goes on for a while, and that is not for the
 * dialog. The times of the keys tell: a busy window may hear of them much later.
 */
export class UnnoticedDialog {
  private readonly openedAt = performance.now()
  /** Only then can Enter, a blank or an arrow be for something else than the dialog. */
  private readonly isOverWriting = isWriting() || isTextOnItsWay()
  private noticedAt = Infinity

  constructor(
    /** Resolves when the focus is where it was. */
    readonly makeWay: () => Promise<void>,
  ) {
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

  /** Whether the key was meant for what lies below. All typing in a field of the dialog is for that. */
  isTypedOver(key: KeyboardEvent): boolean {
    if (ofDialog.test(key.key)) return false
    const isWord = hasModifier(key) || Boolean(letterOf(key)?.trim())
    return (isWord || this.isOverWriting) && key.timeStamp <= (isWritingAbove() ? focusedSince() : this.noticedAt)
  }

  /** Whether the key, if nothing else is typed, can be an answer to the dialog. */
  isAnswer(key: KeyboardEvent): boolean {
    return /^(?: |Enter)$/.test(key.key) && key.timeStamp > this.openedAt
  }
}
