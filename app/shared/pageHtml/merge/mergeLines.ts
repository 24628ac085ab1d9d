import { diffLists, type Difference } from '../../diffLists'
import { htmlOf, openingOf, readElements, type PageNode } from './elements'

/** A word with its signs, the blanks between two words, or an element such as a link to a page. */
export interface Word {
  text: string
  /** The opening tags of its marks, such as "<strong>", from the outermost. */
  marks: readonly string[]
}

type Line = readonly PageNode[]

const markNames = /^(?:a|b|code|del|em|i|kbd|mark|s|span|strong|sub|sup|u)$/

/**
 * Joins two changes of a line word by word and answers its HTML. "Call Ada" that became "Call Ada today" and
 * "Phone Ada" is "Phone Ada today". A word that neither side changed gets the marks of both.
 */
export function mergeLines(baseLine: Line, ourLine: Line, theirLine: Line, onSameWords?: () => void): string {
  const [base, our, their] = [baseLine, ourLine, theirLine].map(line => markedWords(line)) as [Word[], Word[], Word[]]
  // The beginning of a word can be found again elsewhere in the line.
  const arePlain = [...base, ...our, ...their].every(({ marks }) => marks.length === 0)
  if (arePlain && isEarlier(their, base, our)) return writeWords(our)
  if (arePlain && isEarlier(our, base, their)) return writeWords(their)
  return writeWords(mergeWords(base, our, their, onSameWords))
}

export function mergeWords(base: Word[], our: Word[], their: Word[], onSameWords?: () => void): Word[] {
  const sides = [new Side(base, our), new Side(base, their)] as const
  const [ours, theirs] = sides
  const merged: Word[][] = []
  for (let at = 0; at < base.length || ours.next || theirs.next;) {
    const end = findEndOfChanges(at, sides)
    if (end === null) {
      merged.push([{ text: base[at]!.text, marks: mergeMarks(base[at]!.marks, ours.marksAt(at), theirs.marksAt(at)) }])
      at++
    } else {
      const before = base.slice(at, end)
      merged.push(keepBoth(before, ours.take(at, end), theirs.take(at, end), end > at ? onSameWords : undefined))
      at = end
    }
  }
  return merged.flat()
}

/** Whether `line` says all that the other does, as "Oslo in May" does of "Oslo", or of "Oslo in Ma". */
export function saysLine(line: Line, other: Line): boolean {
  return says(markedWords(line), markedWords(other))
}

/** What both lines say. Of a word that one of them has only begun it is the beginning. */
export function sharedLine(ourLine: Line, theirLine: Line): PageNode[] {
  const [ours, theirs] = [markedWords(ourLine), markedWords(theirLine)]
  const shared: Word[] = []
  const share = (our: Word, their: Word) => {
    const [text] = [our.text, their.text].filter((text, index, both) => both[1 - index]!.startsWith(text))
    if (text) shared.push({ text, marks: our.marks.filter(mark => their.marks.includes(mark)) })
    return text
  }
  let [next, theirNext] = [0, 0]
  const end = { from: ours.length, to: ours.length, newFrom: theirs.length, newTo: theirs.length }
  for (const { from, to, newTo } of [...findChanges(ours, theirs), end]) {
    for (; next < from; next++, theirNext++) share(ours[next]!, theirs[theirNext]!)
    for (; next < to && theirNext < newTo && share(ours[next]!, theirs[theirNext]!); next++) theirNext++
    ;[next, theirNext] = [to, newTo]
  }
  return readElements(writeWords(shared))
}

/** Blanks go with the word behind them. By itself each would be the same as any other. */
function findChanges(base: Word[], words: Word[]): Difference[] {
  const [before, after] = [base, words].map(list =>
    list.map(({ text }, at) => (text.trim() ? text : text + (list[at + 1]?.text ?? ''))),
  ) as [string[], string[]]
  return diffLists(before, after)
}

/** What one side made of the line. It is gone through once, from the first word of the base to the last. */
class Side {
  readonly changes: Difference[]
  /** How many words further on a word of the base is found on this side, at the point that has been reached. */
  private shift = 0

  constructor(
    base: Word[],
    private readonly words: Word[],
  ) {
    this.changes = findChanges(base, words)
  }

  get next(): Difference | undefined {
    return this.changes[0]
  }

  marksAt(at: number): readonly string[] {
    return this.words[at + this.shift]!.marks
  }

  /** What it has in place of these words of the base, or null when it has not changed them. */
  take(from: number, to: number): Word[] | null {
    const start = from + this.shift
    let isChanged = false
    while (this.next && (this.next.from < to || this.next.to === from)) {
      const change = this.changes.shift()!
      this.shift = change.newTo - change.to
      isChanged = true
    }
    return isChanged ? this.words.slice(start, to + this.shift) : null
  }
}

/**
 * The end of the changes that begin at this word of the base, together with all that overlap them. Null when none
 * begins here. Words that are only inserted come first and by themselves.
 */
function findEndOfChanges(at: number, sides: readonly Side[]): number | null {
  const beginning = sides.flatMap(({ next }) => (next?.from === at ? next : []))
  if (!beginning.length) return null
  if (beginning.some(({ to }) => to === at)) return at
  let end = at + 1
  for (const { from, to } of sides.flatMap(side => side.changes).sort((one, other) => one.from - other.from)) {
    if (from < end) end = Math.max(end, to)
  }
  return end
}

/** What both sides have in place of the same words. If one says what the other does, it is enough. */
function keepBoth(before: Word[], ours: Word[] | null, theirs: Word[] | null, onSameWords?: () => void): Word[] {
  if (!ours || !theirs) return ours ?? theirs ?? []
  if (says(ours, theirs) || isEarlier(theirs, before, ours)) return ours
  if (says(theirs, ours) || isEarlier(ours, before, theirs)) return theirs
  onSameWords?.()
  const [last, first] = [ours.at(-1)!, theirs[0]!]
  if (/\s$/.test(last.text) || /^\s/.test(first.text)) return [...ours, ...theirs]
  const marks = last.marks.filter(mark => first.marks.includes(mark))
  return [...ours, { text: ' ', marks }, ...theirs]
}

function says(words: Word[], others: Word[]): boolean {
  return holds(words, others) || isTypedOn(textsOf(words).join(''), textsOf(others).join(''))
}

/** By whole words: "2100" does not hold "100". */
function holds(words: Word[], others: Word[]): boolean {
  const spell = (list: Word[]) => `\0${list.map(({ text }) => `${text}\0`).join('')}`
  return spell(words).includes(spell(others))
}

/**
 * Whether a text is the other one, in the last word of which somebody was still typing: "into the woo" and "into the
 * woods". A number that goes on is another number.
 */
export function isTypedOn(text: string, begun: string): boolean {
  if (!/\p{L}{3}/u.test(begun) || !text.startsWith(begun)) return false
  return !/\d\d/.test(text.slice(begun.length - 1, begun.length + 1))
}

/**
 * Whether somebody is still typing a word of which the other side has an earlier state, such as "t" or "tr" of "train".
 * Another program may have brought the file as it was. Who has written a short word goes on with a blank, and who deletes
 * words deletes whole ones.
 */
function isEarlier(words: Word[], before: Word[], others: Word[]): boolean {
  const [text, former, present] = [words, before, others].map(list => textsOf(list).join('')) as [
    string,
    string,
    string,
  ]
  const isWithinWord = text.length >= former.length || !/\s/.test(former.charAt(text.length))
  return isWithinWord && /\p{L}$/u.test(text) && present.startsWith(text) && present.startsWith(former)
}

/** If both sides gave a word a link or a colour, ours counts. */
function mergeMarks(base: readonly string[], ours: readonly string[], theirs: readonly string[]): string[] {
  const kept = ours.filter(mark => theirs.includes(mark) || !base.includes(mark))
  const names = kept.map(markNameOf)
  return [...kept, ...theirs.filter(mark => !base.includes(mark) && !names.includes(markNameOf(mark)))]
}

function markedWords(line: Line, marks: readonly string[] = []): Word[] {
  return line.flatMap(node => {
    // A number, a label or an address is one word, whatever signs it holds.
    if (typeof node === 'string') return (node.match(/\s|\S+/g) ?? []).map(text => ({ text, marks }))
    const isMark = markNames.test(node.name) && !node.attributes.has('data-autocomplete')
    return isMark ? markedWords(node.children, [...marks, openingOf(node)]) : { text: htmlOf(node), marks }
  })
}

function textsOf(words: Word[]): string[] {
  return words.map(({ text }) => text)
}

function writeWords(words: readonly Word[]): string {
  let html = ''
  const open: string[] = []
  for (const { text, marks } of [...words, { text: '', marks: [] as string[] }]) {
    while (open.some(mark => !marks.includes(mark))) html += `</${markNameOf(open.pop()!)}>`
    const opening = marks.filter(mark => !open.includes(mark))
    open.push(...opening)
    html += opening.join('') + text
  }
  return html
}

function markNameOf(opening: string): string {
  return /\w+/.exec(opening)![0]
}
