import { shuffle } from 'lodash-es'
import { expect, test, vi } from 'vitest'
import { readMarkdownLines } from '@/editor/paste/markdown/readMarkdownLines'
import { drawingToShow, imageToShow } from '@/shared/drawings'
import { pageSchema } from '@/shared/pageHtml'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { isTooLargeToDraw } from '@/shared/pageHtml/isTooLargeToDraw'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { toOrdinaryHtml } from '@/shared/pageHtml/ordinaryHtml'
import { plainWords, readAttributes } from '@/shared/pageHtml/plainWords'
import { withoutTokens } from '@/shared/pageHtml/withoutTokens'
import { parseQuickAddText } from '@/shared/quickAdd/parseQuickAddText'
import { toPublicContent } from '../backend/sharing/toPublicContent'
import { parseFileContent } from '../host/files/frontMatter'
import { deserializeMetadata } from '../host/files/readHeader'
import { EntityStorage } from '../workers/markdown/entityIndex/EntityStorage'
import { MarkdownConverter } from '../workers/markdown/MarkdownConverter'

vi.setConfig({ testTimeout: 120_000 })

/** A new one each time: it remembers the files that pages name. */
const makeConverter = () => new MarkdownConverter(new EntityStorage({ os: 'linux' }), () => undefined)
const schema = pageSchema()
const toLine = (text: string) => schema.nodes.paragraph!.create(null, text ? schema.text(text) : null)

/** Whoever reads what strangers wrote, with the size of text that is read in a second. */
const readers: Record<string, [size: number, read: (text: string) => unknown]> = {
  'a drawing': [500_000, drawingToShow],
  'the address of a drawing': [500_000, text => imageToShow(`data:image/svg+xml,${text}`)],
  'the words of a page': [500_000, text => plainWords(text)],
  'the attributes of an element': [500_000, readAttributes],
  'a page for other programs': [500_000, text => toOrdinaryHtml(text)],
  'a page without tokens': [500_000, text => withoutTokens(`${text} token=`)],
  'a published page': [500_000, toPublicContent],
  'the header of a file': [500_000, text => parseFileContent(`---\n${text}\n---\na`)],
  'the date in a header': [500_000, text => deserializeMetadata({ start: text })],
  'what is typed into a task': [10_000, text => parseQuickAddText(text, new Date())],
  'pasted lines': [100_000, text => readMarkdownLines(text.split('\n').map(toLine), schema)],
  'two changes of a page': [100_000, text => mergeContent(text, `${text}a`, `b${text}`)],
  'a file': [500_000, content => makeConverter().parseMDtoHTML('vault', [{ content }])],
  'a page for its file': [250_000, writeTyped],
}

/** A page that is too large to be shown is never written anew. */
function writeTyped(text: string): void {
  const content = text.replace(/[^\n]*\n?/g, line => line && `<p>${escapeText(line.trimEnd())}</p>`)
  if (!isTooLargeToDraw(content)) makeConverter().parseHTMLtoMD('vault', [{ content }])
}

const pieces = [
  ...[
    '<',
    '>',
    '"',
    "'",
    '=',
    '&',
    '&lt;',
    '<a',
    '<a ',
    '<a>',
    '</a>',
    '<a b="',
    '<a b="c">',
    '<p>',
    '<br>',
    '<!--',
    '-->',
  ],
  ...[
    '<svg>',
    '<use href="#a"/>',
    'id=',
    'url(#',
    ' ',
    '\t',
    '\n',
    '\r',
    '\u2028',
    '\\',
    '/',
    ';',
    ',',
    ':',
    '%',
    '0',
    'a',
  ],
  ...[
    '-',
    '- ',
    '#',
    '# ',
    '*',
    '_',
    '`',
    '~',
    '[',
    ']',
    '(',
    ')',
    '[[',
    ']]',
    '![',
    '](',
    '[a](b)',
    '$',
    '$$',
    '|',
    '1. ',
  ],
  ...['> ', 'start: ', '$$\n', '```a\n'],
]

test.each(Object.keys(readers))('%s is soon read, whatever it repeats', name => {
  const [size, read] = readers[name]!
  const pick = () => pieces[Math.floor(Math.random() * pieces.length)]!
  const timeOf = (text: string) => {
    const start = performance.now()
    read(text)
    return performance.now() - start
  }
  const alone = shuffle(pieces).map(piece => ['', piece, ''] as const)
  const end = performance.now() + 1000
  while (performance.now() < end) {
    const [before, piece, after] = alone.pop() ?? [pick(), pick() + pick() + pick(), pick()]
    const text = before + piece.repeat(size / piece.length) + after
    // A busy machine may hold up some tries.
    const isSlow = [1, 2, 3].every(() => timeOf(text) > 1000)
    expect(isSlow, JSON.stringify([before, piece, after])).toBe(false)
  }
})
