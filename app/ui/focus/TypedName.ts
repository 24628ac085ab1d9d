import { hasModifier } from './fields'

/** In milliseconds. Letters that follow each other faster belong to one name. */
const PAUSE = 800

/** In lists and menus, a typed name leads to its row. The same letter again leads on to the next row that begins with it. */
export class TypedName {
  private text = ''
  private typedAt = -PAUSE

  /** Whether the key belongs to a name. A blank does only inside of one: otherwise it presses the row. */
  take(event: KeyboardEvent): boolean {
    const { key, timeStamp } = event
    // Whoever opens or leaves a row begins a new name with the next letter.
    if (/^(?:Enter|Escape|Tab|Arrow|Home|End|Page)/.test(key)) this.typedAt = -PAUSE
    const goesOn = timeStamp - this.typedAt < PAUSE
    if (key.length !== 1 || hasModifier(event) || (key === ' ' && !goesOn)) return false
    this.text = (goesOn ? this.text : '') + key.toLowerCase()
    this.typedAt = timeStamp
    return true
  }

  /** `current` is the index of the row that has the keys, or -1. */
  find<Row>(rows: readonly Row[], current: number, nameOf: (row: Row) => string): Row | undefined {
    const [letter = ''] = this.text
    const isOneLetter = this.text === letter.repeat(this.text.length)
    const start = isOneLetter ? current + 1 : Math.max(current, 0)
    const inOrder = [...rows.slice(start), ...rows.slice(0, start)]
    const wanted = isOneLetter ? letter : this.text
    return inOrder.find(row => nameOf(row).trim().toLowerCase().startsWith(wanted))
  }
}
