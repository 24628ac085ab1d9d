import { nextTick } from 'vue'
import { letterOf } from './fields'
import { pressAgain, textOf } from './pressAgain'
import { reaction } from './typing'
import { focusBehind, type ExpectedText } from './writing'

/** What was typed for a text that does not get it yet: it is still to come, or a dialog lies above it. */
export class KeysForText {
  readonly keys: KeyboardEvent[] = []
  private writing: Promise<void> | null = null

  constructor(
    /** Null for a field that is no part of a page, such as that of the search. Nothing is kept for it. */
    private readonly findText: (() => ExpectedText | null) | null,
    /** A key such as Enter can begin something that the next ones have to wait for. */
    private readonly whenFree: () => Promise<void>,
    /** The field that had the caret, such as the title of the page. */
    private field: HTMLElement | null = null,
  ) {}

  get areWritten(): boolean {
    return this.keys.length === 0 && this.writing === null
  }

  /** Their place is there now. What was typed for a search that has closed meanwhile is for nothing else. */
  take(): KeyboardEvent[] {
    const keys = this.keys.splice(0)
    return this.findText || this.field?.isConnected ? keys : []
  }

  /**
   * Writes them without waiting any longer: at the caret of the page, whatever lies above that. If the page is not
   * shown, they are added to it when it is there, also by the next start.
   */
  async write(): Promise<void> {
    if (this.areWritten) return
    this.writing ??= this.writeAll().finally(() => (this.writing = null))
    await this.writing
  }

  private async writeAll(): Promise<void> {
    while (this.keys.length > 0) {
      await this.whenFree()
      const text = this.findText?.() ?? null
      this.field = text && (await focusBehind(text.place, this.field))
      if (!this.field) {
        const rest = textOf(this.keys.splice(0))
        await text?.add(rest)
        continue
      }
      const key = this.keys.shift()
      // The page can have come meanwhile and taken them.
      if (!key) return
      pressAgain(key)
      await (letterOf(key) === null ? reaction() : nextTick())
    }
  }
}
