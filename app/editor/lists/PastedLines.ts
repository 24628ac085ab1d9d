import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node, type ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { isList, TASK_NODE } from '@/shared/pageHtml'
import { insertBlocks } from '../embeds/insertBlocks'
import { readMarker } from '../paste/markdown/Line'
import { readMarkdownLines } from '../paste/markdown/readMarkdownLines'
import { toParagraphs } from '../paste/markdown/toParagraphs'
import { asPasted, copiedHere, leaveToEngine, ownCopy } from '../paste/pasting'
import { staysBeforeWords } from '../paste/staysBesideWords'
import { fitsIntoList } from './fitsIntoList'
import { isInList } from './insertBesideList'
import { itemNumber } from './listNumbers'

/** Elements that are more than lines of text. */
const otherBlocks = /<(?:[uo]l|li|table|h[1-6r]|pre|blockquote|img|iframe|video)\b/i

/** Several lines that are pasted into a list become items of that list, or tasks if the caret is in a task. */
export const PastedLines = Extension.create({
  name: 'pastedLines',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('pastedLines'),
      props: {
        clipboardTextParser(text, $context, isPlain, { state: { selection } }) {
          if (isPlain || !isInList($context)) return leaveToEngine

          const lines = toParagraphs(text, $context.doc.type.schema)
          const written = lines.filter(hasWords)
          const isOneLine = written.length < 2
          const [startsBelow, isEnded] = [lines[0], lines.at(-1)].map(line => !hasWords(line!))
          const isBehindWords = $context.parentOffset > 0
          const isBeforeWords = staysBeforeWords(selection, $context)
          if (isOneLine && (isBeforeWords ? !isEnded : isBehindWords)) return leaveToEngine
          const markdown = readInList($context, lines)
          const isFitting = markdown !== null && fitsIntoList(markdown)
          if (isOneLine && !isFitting) return leaveToEngine
          if (markdown && !isFitting) return new Slice(Fragment.from(markdown), 0, 0)

          const blocks = markdown ?? linesLike($context, written)
          // A list begins below the words behind which it is pasted, and ends above those before which. So do whole lines.
          const isBelow = isBehindWords && (startsBelow || isList(blocks[0]!.type))
          const isAbove = isBeforeWords && (isEnded || isList(blocks.at(-1)!.type))
          return toItemsApart($context, nestLines($context, written) ?? blocks, isBelow, isAbove)
        },

        // Lines copied from a web page or from a page of ours come as paragraphs. The engine would put them below the
        // item, or split the list.
        handlePaste({ state: { selection, tr }, dispatch }, { clipboardData }, { content }) {
          const html = clipboardData?.getData('text/html')
          if (!html || !isInList(selection.$from)) return false
          const hasOnlyLists = content.childCount > 0 && content.content.every(({ type }) => isList(type))
          if (hasOnlyLists && !copiedHere.test(html)) {
            const { $from } = selection
            const items = toItemsApart($from, content.content, $from.parentOffset > 0, staysBeforeWords(selection))
            dispatch(asPasted(tr.replaceSelection(items)))
            return true
          }
          if (otherBlocks.test(html)) return false
          if (html.includes(ownCopy) && content.content.some(({ type }) => type.name !== 'paragraph')) return false
          const lines: Node[] = []
          content.descendants(node => void (node.isTextblock && lines.push(node)))
          if (lines.filter(hasWords).length < 2) return false
          const { $from } = selection
          const markdown = html.includes(ownCopy) ? null : readInList($from, lines)
          if (markdown && !fitsIntoList(markdown)) insertBlocks(tr, markdown)
          else tr.replaceSelection(toItems($from, markdown ?? linesLike($from, lines.filter(hasWords))))
          dispatch(asPasted(tr))
          return true
        },
      },
    }),
  ],
})

/** The lines as markdown, if they are any. Empty ones only part blocks that have no place in a list. */
function readInList($line: ResolvedPos, lines: readonly Node[]): Node[] | null {
  const read = (given: readonly Node[]) => readMarkdownLines(given, $line.doc.type.schema, itemNumber($line))
  const whole = read(lines)
  return whole && !fitsIntoList(whole) ? whole : read(lines.filter(hasWords))
}

/** A single blank is a slip. */
const indented = /^(?:\s\s|\t)/

/**
 * Nests lines of text as far as they are indented, by reading them as items. Null if none is indented. What stands below a
 * written item is left to the reader, and the first line keeps its distance from the words behind which it goes.
 */
function nestLines($line: ResolvedPos, lines: readonly Node[]): Node[] | null {
  const texts = lines.map(({ textContent }) => textContent)
  if (!texts.slice(1).some(text => indented.test(text))) return null
  const { schema, name } = $line.parent.type
  let itemIndent = Infinity
  const items = texts.map((text, at) => {
    const indent = text.search(/\S/)
    // With a sign before them, dashes alone would be a line across the page.
    const isItem = /^[\s-]+$/.test(text) || readMarker({ text }) !== null
    if (isItem || indent <= itemIndent) itemIndent = isItem ? indent : Infinity
    if (itemIndent < Infinity || (at === 0 && indent > 0 && $line.parentOffset > 0)) return text
    const isTask = name === TASK_NODE && !/^\s*\[[ x]?\]\s/i.test(text)
    return text.replace(/(?=\S)/, isTask ? '- [ ] ' : '- ')
  })
  const nested = readMarkdownLines(toParagraphs(items.join('\n'), schema), schema, itemNumber($line))
  return nested && fitsIntoList(nested) ? nested : null
}

function hasWords({ content }: Node): boolean {
  return content.textBetween(0, content.size, '', '\uFFFC').trim() !== ''
}

export function linesLike({ parent }: ResolvedPos, lines: readonly Node[]): Node[] {
  return lines.map(({ content }) => parent.type.create(null, content))
}

/** Items that begin below the words of this line, or end above them. */
function toItemsApart($line: ResolvedPos, blocks: readonly Node[], isBelow: boolean, isAbove: boolean): Slice {
  const emptyLine = linesLike($line, [$line.parent.type.create()])
  return toItems($line, [...(isBelow ? emptyLine : []), ...blocks, ...(isAbove ? emptyLine : [])])
}

function toItems($line: ResolvedPos, blocks: readonly Node[]): Slice {
  const { listItem } = $line.doc.type.schema.nodes
  const items = blocks.flatMap(block => (isList(block.type) ? block.children : [listItem!.create(null, block)]))
  return Slice.maxOpen(Fragment.from($line.node(-2).type.create(null, items)))
}
