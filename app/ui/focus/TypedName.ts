import { fieldAt, hasModifier } from './fields'

/** In milliseconds. Letters that follow each other faster belong to one name. */
const PAUSE = 800

/** In lists and menus, a typed name leads to its row. The same letter again leads on to the next row that begins with it. */
export class TypedName {
  private text = ''
  private typedAt = -PAUSE

  /**
   * Whether the key belongs to a name. A blank does only inside of one: otherwise it presses the row. Any other key ends
   * the name, but for Shift, and so does what is typed into a field.
   */
  take(event: KeyboardEvent): boolean {
    const { key, target, timeStamp } = event
    if (key === 'Shift') return false
    const goesOn = timeStamp - this.typedAt < PAUSE
    const isPart = key.length === 1 && !hasModifier(event) && !fieldAt(target) && (key !== ' ' || goesOn)
    this.text = isPart ? (goesOn ? this.text : '') + key.toLowerCase() : ''
    this.typedAt = isPart ? timeStamp : -PAUSE
    return isPart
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
