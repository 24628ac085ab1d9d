import { minBy } from 'lodash-es'
import { diffLists } from '@/shared/diffLists'
import { areStrange } from '@/shared/vaultFolder'

/** Milliseconds. Other programs read a file, change its text, and write it back a moment later. */
const LONGEST_CHANGE = 10_000

/** Of all pages. Nobody types in more of them at once. */
const MOST_TEXTS = 200

interface FormerText {
  id: string
  text: string
  until: number
}

/** What the files of pages said until they were written here last. */
export class FileTexts {
  private former: FormerText[] = []

  noteReplaced(id: string, text: string): void {
    this.former.push({ id, text, until: Date.now() })
    if (this.former.length > MOST_TEXTS) this.former.shift()
  }

  /** Another program has written the file, so it knows what that said last. */
  forget(id: string): void {
    this.former = this.former.filter(text => text.id !== id)
  }

  /**
   * The text that another program had read before it wrote this one: that which is most like it, and of equal ones the
   * oldest. A former text that is there again was put back on purpose, in place of the last one.
   */
  findRead(id: string, written: string, last: string): string {
    if (this.hasReturned(id, written)) return last
    const known = [...this.listFormer(id).filter(text => !areStrange(text, written)), last]
    return minBy(known, text => countChanges(text, written)) ?? last
  }

  /** Whether the file said this until a moment ago. Other programs may end its lines, or the last one, in another way. */
  hasReturned(id: string, written: string): boolean {
    return this.listFormer(id).some(text => wordsOf(text) === wordsOf(written))
  }

  /** What the file said within the last moments, before it was written last. */
  listFormer(id: string): string[] {
    const isLate = (text: FormerText) => text.id === id && Date.now() - text.until < LONGEST_CHANGE
    return this.former.filter(isLate).map(({ text }) => text)
  }
}

function wordsOf(text: string): string {
  return text.replaceAll('\r\n', '\n').trimEnd()
}

function countChanges(text: string, written: string): number {
  const [words, others] = [text, written].map(one => wordsOf(one).split(/(\s+)/)) as [string[], string[]]
  return diffLists(words, others).reduce((sum, { from, to, newFrom, newTo }) => sum + to - from + newTo - newFrom, 0)
}
