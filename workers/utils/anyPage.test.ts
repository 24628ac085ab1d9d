/*
 * Builds 500 pages at random, writes each as markdown, reads that back and expects the same page,
 * save for the differences that `seen` removes. Their text is joined from pieces that resemble
 * markdown or HTML, which must come back as plain text. A generator with a fixed seed makes the
 * choices, so that a failure can be repeated; one more call to `random` changes whatever is built
 * after it.
 */
import type { Mark, Node } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import { writePageHtml } from '@/shared/pageHtml'
import { withoutMadeIds } from '@/shared/pageHtml/fixtures'
import { createConversionContext } from './ConversionContext'
import { EntityStorage } from './entityIndex/EntityStorage'
import { createMark, createNode, createText } from './pageNodes'
import { readMarkdown } from './reader/readMarkdown'
import { writeMarkdown } from './writer/writeMarkdown'

const pieces =
  'word|a b|*|**|_|__|`|```|~~|==|$|$5|[|]|](|[[|[[Plan]]|(|)|<|<b>|</b>|<br>|<x>|&amp;|&|\\|!|#|# |- |1. |> |---|' +
  '[ ] |[x] |start:date:0|https://a.b|www.a.b|a@b.co|"|.|é|日本|🎉|   |    |<!--|<div>|[a]: b'
/**
 * "|" separates the pieces, so those that contain it are added after the split.
 */
const texts = [...pieces.split('|'), '|', '|---|']
const marks = ['bold', 'italic', 'strike', 'underline', 'code', 'highlight', 'superscript', 'kbd', 'link']

let seed = 1
/**
 * Gives 0 to `limit` - 1. The lowest bits of such a generator repeat quickly, so 8 are dropped.
 * From seed 1 the first call has 4310654 before the remainder: `random(4)` is 2, and the first
 * page starts with three blocks.
 */
function random(limit: number): number {
  seed = (seed * 1103515245 + 12345) & 0x7fffffff
  return (seed >> 8) % limit
}
const pick = <Item>(items: readonly Item[]) => items[random(items.length)]!
/**
 * Makes 1 to `most` items, never none, as ProseMirror allows no empty text node. `make` is called
 * with undefined first, so `anyBlock` passed by itself starts at depth 0.
 */
const some = <Item>(most: number, make: () => Item) => Array.from({ length: random(most) + 1 }, make)

function anyInline(): Node {
  if (random(12) === 0) return createNode('inlineDocumentLink', { id: 'plan', title: 'Plan' })
  if (random(12) === 0) return createNode('inlineKatex', { expression: 'x_1' })
  let set: readonly Mark[] = []
  // Counts from -2 to 2: three texts in five get no mark, and none gets more than two.
  for (let count = random(5) - 2; count > 0; count--) {
    const name = pick(marks)
    set = createMark(name, name === 'link' ? { href: 'http://q.w/e_(r)' } : {}).addToSet(set)
  }
  return createText(some(4, () => pick(texts)).join(''), set)
}

const anyLine = (name: string, attributes?: object) => createNode(name, attributes, random(4) ? some(3, anyInline) : [])

function anyBlock(depth = 0): Node {
  // From depth 2 on only paragraphs and headings are left, which ends the nesting of quotes.
  const kind = random(depth < 2 ? 9 : 4)
  if (kind < 3) return anyLine('paragraph')
  if (kind === 3) return anyLine('heading', { level: random(6) + 1 })
  if (kind === 4)
    return createNode(
      'blockquote',
      {},
      some(3, () => anyBlock(depth + 1)),
    )
  if (kind === 5) return createNode('codeBlock', {}, [createText(some(3, () => pick(texts)).join('\n'))])
  if (kind === 6) return createNode('horizontalRule')
  return anyList(depth)
}

function anyList(depth: number): Node {
  const items = some(3, () => {
    const line = random(2) ? anyLine('paragraph') : anyLine('taskItemContent', { id: crypto.randomUUID() })
    return createNode('listItem', {}, [line, ...(depth < 3 && !random(3) ? [anyList(depth + 1)] : [])])
  })
  return createNode(pick(['bulletList', 'orderedList']), {}, items)
}

/** A page as a reader sees it: blanks may have moved out of bold text, and addresses are links by themselves. */
function seen(page: Node): string {
  // The order counts: the pattern for links needs the blank in "<a ", and "</b> <b>" can be joined
  // only once blanks are gone.
  return withoutMadeIds(writePageHtml(page))
    .replace(/<a [^>]*href="(?:http:\/\/|mailto:)?([^"]*)">\1<\/a>/g, '$1')
    .replace(/\s+/g, '')
    .replace(/<\/(\w+)><\1[^>]*>/g, '')
}

test('whatever a page holds is in its file', { timeout: 30_000 }, () => {
  const storage = new EntityStorage({ os: 'linux' })
  // Makes the piece "[[Plan]]" name a page that exists.
  storage.set('vault', 'document', { id: 'plan', title: 'Plan', filepath: '/v/Plan.md' })
  const context = createConversionContext(storage, 'vault', {}, error => {
    throw error
  })
  for (let count = 0; count < 500; count++) {
    const page = createNode('doc', {}, [...some(4, anyBlock), createNode('paragraph')])
    const markdown = writeMarkdown(page, context)
    expect(seen(readMarkdown(markdown, context)), markdown).toBe(seen(page))
  }
})
