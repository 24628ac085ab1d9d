import type { Range } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Mark, MarkType, Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { find } from 'linkifyjs'
import { escapeRegExp } from 'lodash-es'
import { causeOf } from '../causeOf'
import { isWriting } from '../lists/JoinedLists'
import { isPasted } from '../paste/pasting'
import { isAddressOf, linksIn, protocolOf, type TextLink } from './linksIn'
import { wordsIn, type Word } from './wordsIn'
import { clearAddressIn, linkInWord, linkWord } from './writtenAddresses'

/** The word that somebody is changing. */
interface ChangedWord {
  place: number
  /** The page before that, and what was replaced there first. */
  before: Node
  replaced: Range
}

/**
 * A word that somebody has changed leads to what it says, if that is an address: at once where it did so before, otherwise
 * as soon as the caret has left it, or the page has lost the focus.
 */
export function linkChanged(type: MarkType, isWanted: (address: string) => boolean): Plugin {
  const key = new PluginKey<ChangedWord | null>('changedWord')

  function followMended(tr: Transaction, changes: readonly Transaction[]): void {
    const mapping = new Mapping(changes.flatMap(({ mapping }) => mapping.maps))
    for (const { link, ...mended } of addressesBeside(changes[0]!, type)) {
      const [from, to] = [mapping.map(mended.from, -1), mapping.map(mended.to, 1)]
      const left = linksIn(tr.doc, from, to, type).filter(one => one.link.eq(link))
      if (left.every(({ node }) => isAddressOf(node, link))) continue
      tr.removeMark(from, to, link)
      for (const word of wordsIn(tr.doc, from, to)) linkWord(tr, word, type, isWanted, protocolOf(link))
    }
  }

  function followLeft(tr: Transaction, { place, before, replaced }: ChangedWord): void {
    const former = textsAround(before, replaced)
    // A mended "a.org" leads to "https://a.org" again.
    const protocol = protocolOf(linksIn(before, replaced.from - 1, replaced.to + 1, type)[0]?.link)
    for (const word of wordsIn(tr.doc, place)) {
      const outdated = linksIn(tr.doc, word.from, word.to, type).filter(link => isOutdated(link, word, former))
      for (const { from, to, link } of outdated) tr.removeMark(from, to, link)
      const said = linkInWord(word.text, isWanted)?.value
      if (said && (outdated.length > 0 || !stoodIn(former, said, type))) linkWord(tr, word, type, isWanted, protocol)
    }
  }

  /** Whether its word now says something else than where the link leads. A name such as "Booking.com" says nothing. */
  function isOutdated({ from, to, node, link }: TextLink, word: Word, former: readonly Node[]): boolean {
    if (from < word.from || to > word.to) return false
    if (!isAddressOf(node, link)) return clearAddressIn(word.text, isWanted) !== null && wasNamed(link, former)
    const said = linkInWord(word.text, isWanted) ?? find(word.text.slice(from - word.from))[0]
    return said?.value !== node.text
  }

  return new Plugin<ChangedWord | null>({
    key,
    state: {
      init: () => null,
      apply: (change, word) => (change.getMeta(key) === null ? null : followChange(change, word)),
    },
    appendTransaction(changes, _before, state) {
      // The browser writes on in the letters that it composes. In another link it would lose its place.
      if (changes.some(change => change.getMeta('composition'))) return null
      const { tr } = state
      followMended(tr, changes)

      const changed = key.getState(state)
      const blur = changes.find(change => change.getMeta('blur'))
      if (!changed || (isWithin(changed, state) && !blur)) return tr.docChanged ? tr : null
      followLeft(tr, changed)
      // The blur itself is no step to undo. What follows from it is undone together with what was written.
      if (tr.docChanged) blur?.setMeta('addToHistory', true)
      return tr.setMeta(key, null)
    },
  })
}

/** Whether the caret is still in the word, or at its end. */
function isWithin({ place }: ChangedWord, { doc, selection: { head } }: EditorState): boolean {
  return wordsIn(doc, place).some(({ from, to }) => from <= head && head <= to)
}

function followChange(change: Transaction, word: ChangedWord | null): ChangedWord | null {
  // What is pasted is undone alone, so no link may follow from it later.
  if (isHistoryTransaction(change) || isPasted(causeOf(change))) return null
  const place = word && change.mapping.mapResult(word.place, -1)
  if (place && !place.deletedAcross) return { ...word, place: place.pos }

  const replaced = replacedPart(change)
  return replaced && { place: change.mapping.map(replaced.from, -1), before: change.before, replaced }
}

/** What somebody has just replaced, in the page as it was before. Null if only marks have changed. */
function replacedPart(change: Transaction): Range | null {
  const changed = isWriting(change) ? change.changedRange() : null
  const back = change.mapping.invert()
  return changed && { from: back.map(changed.from, -1), to: back.map(changed.to, 1) }
}

/** The texts of the lines in which this part begins and ends, and of those between. */
function textsAround(doc: Node, { from, to }: Range): Node[] {
  const texts: Node[] = []
  const add = (node: Node) => void (node.isText && texts.push(node))
  doc.nodesBetween(doc.resolve(from).start(), doc.resolve(to).end(), add)
  return texts
}

/** Links beside this change whose text was their own address. What replaces the whole text is a name. */
function addressesBeside(change: Transaction, type: MarkType): TextLink[] {
  const replaced = replacedPart(change)
  if (!replaced) return []
  return linksIn(change.before, replaced.from - 1, replaced.to + 1, type)
    .filter(({ from, to }) => from < replaced.from || to > replaced.to)
    .filter(({ node, link }) => isAddressOf(node, link))
}

/** Whether the link had its address or a name as its text. One with another address leads where it is meant to. */
function wasNamed(link: Mark, former: readonly Node[]): boolean {
  return former.some(node => link.isInSet(node.marks) && (find(node.text!).length === 0 || isAddressOf(node, link)))
}

/** Whether the address was text there before, perhaps with blanks in it. */
function stoodIn(former: readonly Node[], address: string, type: MarkType): boolean {
  const texts = former.filter(({ marks }) => !type.isInSet(marks)).map(({ text }) => text)
  const letters = Array.from(address, escapeRegExp).join(' ?')
  return new RegExp(`(?<![\\p{L}\\p{N}])${letters}(?![\\p{L}\\p{N}])`, 'u').test(texts.join(' '))
}
