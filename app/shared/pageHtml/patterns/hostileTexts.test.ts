import { expect, test, vi } from 'vitest'
import * as patterns from '.'

vi.setConfig({ testTimeout: 60_000 })

/** What a stranger may write: everything in this folder has to read it in a time that grows no faster than the text. */
const repetitions = 20_000
const beginnings = ['![', '![[', '```<code>']
const pieces = [
  ...[' ', '\t', 'a', 'a ', '.', '.png', '/', '../', '-', '#', '#a ', '#a<', '"', "' '", '" "', '\\(', '&', '\n'],
  ...['<', '>', '< ', '&lt;', '&lt;!--', '<!--', '<!-- -->', '<p>', '<p>#a', '<p>[a #b', '<p>[a]: #b', '</p><p>#a'],
  ...[
    '[',
    ']',
    '(',
    ')',
    '[]',
    '()',
    '![',
    '![a',
    '![](',
    '![a](b)',
    '![a][b]',
    '![[a',
    '![[a.png]]',
    '[![a](b)](c)',
    '[a]:',
    '[[a#',
    '![[[a]',
    'srcset="a,b ',
  ],
  ...[
    '`',
    '```',
    '``` #a ',
    '<code>',
    '<code>#a',
    '<code>#a</code> ',
    '<img src=a>',
    '<img ',
    '<a href="b">',
    '<a href="b"><img src=a></a>',
  ],
  ...[
    '<div data-type="taskItemContent"',
    '<div data-type="taskItemContent" id="a">',
    '<li><div data-type="taskItemContent" id="a" b>',
  ],
  ...['$', '$a', '$a$ ', '\\', '`$a$', '*', '*a', ' *a ', ' *a* ', ' __a', '==', '==a', ' ~~a'],
  ...['inline-event id="', 'jira-link url="a" ', 'image-component id="', 'youtu.be/', '/embed/', '?v='],
]

const images = [{ id: 'a', name: 'a.png', ext: 'png', entityId: 'b' }]
const { referencePatterns, taskElementPattern, taskElementById } = patterns
const readers: Record<string, (text: string) => unknown> = {
  findFormulas: patterns.findFormulas,
  findMarked: text => patterns.markSigns.map(sign => patterns.findMarked(text, sign)),
  isSafeAddress: patterns.isSafeAddress,
  isSafeImageAddress: patterns.isSafeImageAddress,
  readDefinition: patterns.readDefinition,
  extractLabels: patterns.extractLabels,
  renameLabel: text => patterns.renameLabel(text, '#a', null),
  findLinkedPage: text => patterns.findLinkedPage(text, [], { filepath: 'a/b.md' }, 'a'),
  findPictures: text => patterns.findPictures(text, patterns.findAddresses([text])),
  collectPictureAddresses: patterns.collectPictureAddresses,
  listReferences: text => patterns.listReferences({ content: text, yamlHeader: `a: ${text}` }),
  findWrittenReferences: patterns.findWrittenReferences,
  findImageByName: text => patterns.findImageByName(images, text),
  readAttribute: text => patterns.readAttribute(text, 'id'),
  taskElementPattern: text => [...text.matchAll(taskElementPattern)],
  taskElementById: text => taskElementById('a').exec(text),
  videoEmbedAddress: text => patterns.videoEmbedAddress(`youtu.be/${text}`),
  videoStartOf: patterns.videoStartOf,
  ...Object.fromEntries(
    Object.entries(referencePatterns).map(([name, pattern]) => [
      name,
      (text: string) => patterns.collectContentIds(text, pattern),
    ]),
  ),
}

test.each(Object.entries(readers))('%s is soon done with any text', (_name, read) => {
  const slow = beginnings.flatMap(beginning =>
    pieces
      .filter(piece => {
        const text = beginning + piece.repeat(repetitions) + 'a]]'
        // A busy machine may hold up one try.
        return timeOf(() => read(text)) > 2500 && timeOf(() => read(text)) > 2500
      })
      .map(piece => `${beginning} + ${piece}`),
  )
  expect(slow).toEqual([])
})

function timeOf(work: () => unknown): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
