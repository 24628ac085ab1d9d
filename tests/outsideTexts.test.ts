import { shuffle } from 'lodash-es'
import { expect, test, vi } from 'vitest'
import { readMarkdownLines } from '@/editor/paste/markdown/readMarkdownLines'
import { toParagraphs } from '@/editor/paste/markdown/toParagraphs'
import { drawingToShow, imageToShow } from '@/shared/drawings'
import { pageSchema } from '@/shared/pageHtml'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { isTooLargeToDraw } from '@/shared/pageHtml/isTooLargeToDraw'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { toOrdinaryHtml } from '@/shared/pageHtml/ordinaryHtml'
import { plainWords, readAttributes } from '@/shared/pageHtml/plainWords'
import { withoutTokens } from '@/shared/pageHtml/withoutTokens'
import { answerQuickadd } from '@/shared/quickAdd/answerQuickadd'
import { parseQuickAddText } from '@/shared/quickAdd/parseQuickAddText'
import { toPublicContent } from '../backend/sharing/toPublicContent'
import { parseFileContent } from '../host/files/frontMatter'
import { deserializeMetadata } from '../host/files/readHeader'
import { EntityStorage } from '../workers/markdown/entityIndex/EntityStorage'
import { MarkdownConverter } from '../workers/markdown/MarkdownConverter'

vi.setConfig({ testTimeout: 120_000 })

const SIZE = 500_000

/** A new one each time: it remembers the files that pages name. */
const makeConverter = () => new MarkdownConverter(new EntityStorage({ os: 'linux' }), () => undefined)
const schema = pageSchema()

/** Whoever reads what strangers wrote. */
const readers: Record<string, (text: string) => unknown> = {
  'a drawing': drawingToShow,
  'the address of a drawing': text => imageToShow(`data:image/svg+xml,${text}`),
  'the words of a page': text => plainWords(text),
  'the attributes of an element': readAttributes,
  'a page for other programs': text => toOrdinaryHtml(text),
  'a page without tokens': text => withoutTokens(`${text} token=`),
  'a published page': toPublicContent,
  'the header of a file': text => parseFileContent(`---\n${text}\n---\na`),
  'the date in a header': text => deserializeMetadata({ start: text }),
  'what is typed into a task': text => parseQuickAddText(text, new Date()),
  'the time in a typed line': data => answerQuickadd({ data, ts: '', pm_bias: true, date_format: 'EU' }),
  'pasted lines': text => readMarkdownLines(toParagraphs(text, schema), schema),
  'two changes of a page': text => mergeContent(text, `${text}a`, `b${text}`),
  'two texts of a page': text => joinContent(`${text}a`, `b${text}`),
  'a file': content => makeConverter().parseMDtoHTML('vault', [{ content }]),
  'a page for its file': writeTyped,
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

test.each(Object.keys(readers))('%s is soon read, whatever it repeats', async name => {
  const pick = () => pieces[Math.floor(Math.random() * pieces.length)]!
  const timeOf = async (text: string) => {
    const start = performance.now()
    await readers[name]!(text)
    return performance.now() - start
  }
  const alone = shuffle(pieces).map(piece => ['', piece, ''] as const)
  const end = performance.now() + 1000
  while (performance.now() < end) {
    const [before, piece, after] = alone.pop() ?? [pick(), pick() + pick() + pick(), pick()]
    const text = before + piece.repeat(SIZE / piece.length) + after
    // A busy machine may hold up some tries.
    const times = [await timeOf(text)]
    while (times.at(-1)! > 1000 && times.length < 5) times.push(await timeOf(text))
    expect(Math.min(...times), JSON.stringify([before, piece, after])).toBeLessThan(1000)
  }
})
