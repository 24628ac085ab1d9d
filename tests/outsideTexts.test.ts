import { existsSync, readFileSync } from 'node:fs'
import { shuffle } from 'lodash-es'
import { expect, test, vi } from 'vitest'
import { readMarkdownLines } from '@/editor/paste/markdown/readMarkdownLines'
import { toParagraphs } from '@/editor/paste/markdown/toParagraphs'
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
import { writePublicPage } from '../backend/sharing/writePublicPage'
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
  'the words of a page': text => plainWords(text),
  'the attributes of an element': readAttributes,
  'a page for other programs': text => toOrdinaryHtml(text),
  'a page without tokens': text => withoutTokens(`${text} token=`),
  'a published page': text => {
    const content = toPublicContent(text).parts.join('')
    writePublicPage({ id: '', title: '', content, documents: [], events: [] }, new Map())
  },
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

const clock = '/proc/thread-self/schedstat'
/** How long this thread has worked. Elsewhere than on Linux the time for which a busy machine held it up counts too. */
const worked = () =>
  existsSync(clock) ? Number(readFileSync(clock, 'utf8').split(' ')[0]) / 1_000_000 : performance.now()

test.each(Object.keys(readers))('%s is soon read, whatever it repeats', async name => {
  const pick = () => pieces[Math.floor(Math.random() * pieces.length)]!
  const timeOf = async (text: string) => {
    const start = worked()
    await readers[name]!(text)
    return worked() - start
  }
  const alone = shuffle(pieces).map(piece => ['', piece, ''] as const)
  const end = performance.now() + 1000
  while (performance.now() < end) {
    const [before, piece, after] = alone.pop() ?? [pick(), pick() + pick() + pick(), pick()]
    const repeat = (size: number) => before + piece.repeat(size / piece.length) + after
    const time = await timeOf(repeat(SIZE))
    if (time < 1000) continue
    // What is only much takes four times as long for four times the text. Sixteen times is a fault.
    const shares = [
      time / (await timeOf(repeat(SIZE / 4))),
      (await timeOf(repeat(SIZE))) / (await timeOf(repeat(SIZE / 4))),
    ]
    expect(Math.min(...shares), JSON.stringify([before, piece, after])).toBeLessThan(8)
  }
})
