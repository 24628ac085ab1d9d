import type { Range } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Mark, MarkType, Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { find } from 'linkifyjs'
import { escapeRegExp } from 'lodash-es'
import { causeOf } from '../causeOf'
import { isWriting } from '../lists/JoinedLists'
import { isAddressOf, linksIn, protocolOf, type TextLink } from './linksIn'
import { wordPattern, wordsIn, type Word } from './wordsIn'
import { clearAddressIn, linkInWord, linkWord } from './writtenAddresses'

/** The word that somebody is changing. */
interface ChangedWord {
  place: number
  /** The texts of its line before that. */
  former: readonly Node[]
  /** Of the link that it was, so that a mended "a.org" leads to "https://a.org" again. */
  protocol: string
}

/**
 * A word that somebody has changed leads to what it says, if that is an address: at once where it did so before, otherwise
 * as soon as the caret has left it, or the page has lost the focus.
 */
export function linkChanged(type: MarkType, isWanted: (address: string) => boolean): Plugin {
  const key = new PluginKey<ChangedWord | null>('changedWord')

  /** Lets words lead to what they say, and no longer to where these links did. */
  function relink(tr: Transaction, outdated: readonly TextLink[], words: readonly Word[], protocol: string): void {
    for (const { from, to, link } of outdated) tr.removeMark(from, to, link)
    for (const word of words) linkWord(tr, word, type, isWanted, protocol)
  }

  function followLeft(tr: Transaction, { place, former, protocol }: ChangedWord): void {
    for (const word of wordsIn(tr.doc, place)) {
      const links = linksIn(tr.doc, word.from, word.to, type)
      const isNew = links.length === 0 && linkInWord(word.text, isWanted) && !stoodIn(former, word.text, type)
      const outdated = links.filter(link => isOutdated(link, word, former))
      if (isNew || outdated.length > 0) relink(tr, outdated, [word], protocol)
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
      apply: (change, word) => (change.getMeta(key) === null ? null : followChange(change, word, type)),
    },
    appendTransaction(changes, _before, state) {
      // The browser writes on in the letters that it composes. In another link it would lose its place.
      if (changes.some(change => change.getMeta('composition'))) return null
      const { tr } = state
      for (const mended of findMended(changes, tr.doc, type))
        relink(tr, [mended], wordsIn(tr.doc, mended.from, mended.to), protocolOf(mended.link))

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

function followChange(change: Transaction, word: ChangedWord | null, type: MarkType): ChangedWord | null {
  // What is pasted is undone alone, so no link may follow from it later.
  if (isHistoryTransaction(change) || isPasted(causeOf(change))) return null
  const place = word && change.mapping.mapResult(word.place, -1)
  if (place && !place.deletedAcross) return { ...word, place: place.pos }

  const replaced = isWriting(change) ? replacedPart(change) : null
  if (!replaced) return null
  const [former] = linksIn(change.before, replaced.from - 1, replaced.to + 1, type)
  return {
    place: change.mapping.map(replaced.from, -1),
    former: textsAround(change.before, replaced),
    protocol: protocolOf(former?.link),
  }
}

function isPasted(change: Transaction): boolean {
  return change.getMeta('paste') === true || change.getMeta('uiEvent') === 'drop'
}

/** What was replaced, in the page as it was before. Null if only marks have changed. */
function replacedPart(change: Transaction): Range | null {
  const changed = change.changedRange()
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

/**
 * Links whose text was their own address until it was changed, with all that has become of it. What is written in place of
 * just the whole text is a name for the address.
 */
function findMended(changes: readonly Transaction[], doc: Node, type: MarkType): TextLink[] {
  const [first] = changes
  const replaced = first && isWriting(first) ? replacedPart(first) : null
  if (!first || !replaced) return []
  const mapping = new Mapping(changes.flatMap(({ mapping }) => mapping.maps))
  return linksIn(first.before, replaced.from - 1, replaced.to + 1, type)
    .filter(({ from, to }) => from < replaced.from || to > replaced.to)
    .filter(({ node, link }) => isAddressOf(node, link))
    .map(link => ({ ...link, from: mapping.map(link.from, -1), to: mapping.map(link.to, 1) }))
    .filter(({ from, to, link }) => {
      const left = linksIn(doc, from, to, type).filter(one => one.link.eq(link))
      return left.some(({ node }) => !isAddressOf(node, link))
    })
}

/** Whether the link had its address or a name as its text. One with another address leads where it is meant to. */
function wasNamed(link: Mark, former: readonly Node[]): boolean {
  return former.some(node => link.isInSet(node.marks) && (find(node.text!).length === 0 || isAddressOf(node, link)))
}

/** Whether the word was text there before, perhaps with blanks in it. */
function stoodIn(former: readonly Node[], word: string, type: MarkType): boolean {
  const texts = former.filter(({ marks }) => !type.isInSet(marks)).map(({ text }) => text)
  const words = texts.join(' ').match(wordPattern) ?? []
  const letters = Array.from(word, escapeRegExp).join(' ?')
  return new RegExp(`(?:^| )${letters}(?: |$)`).test(words.join(' '))
}
