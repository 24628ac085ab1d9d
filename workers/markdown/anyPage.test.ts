import type { Node } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import { createNode } from '@/shared/markdown/pageNodes'
import { writePageHtml } from '@/shared/pageHtml'
import { withoutMadeIds } from '@/shared/pageHtml/fixtures'
import { createConversionContext } from './ConversionContext'
import { EntityStorage } from './entityIndex/EntityStorage'
import { RandomPages } from './fixtures/RandomPages'
import { readMarkdown } from './reader/readMarkdown'
import { writeMarkdown } from './writer/writeMarkdown'

const pages = new RandomPages(
  'word|a b|*|**|_|__|`|```|~~|==|$|$5|[|]|](|[[|[[Plan]]|(|)|<|<b>|</b>|<br>|<x>|&amp;|&|\\|!|#|# |- |1. |> |---|' +
    '[ ] |[x] |start:date:0|https://a.b|www.a.b|a@b.co|"|.|é|日本|🎉|   |    |<!--|<div>|[a]: b',
  ['bold', 'italic', 'strike', 'underline', 'code', 'highlight', 'superscript', 'kbd', 'link'],
  [createNode('inlineDocumentLink', { id: 'plan', title: 'Plan' }), createNode('inlineKatex', { expression: 'x_1' })],
)

/** A page as a reader sees it: nobody sees bold blanks, and addresses are links by themselves. */
function seen(page: Node): string {
  let html = withoutMadeIds(writePageHtml(page))
    .replace(/<a [^>]*href="(?:http:\/\/|mailto:)?([^"]*)">([^<]*)<\/a>/g, (link, href: string, text: string) =>
      href.replaceAll('&quot;', '"') === text ? text : link,
    )
    .replace(/\s+/g, '')
    .replace(/<\/(\w+)><\1[^>]*>/g, '')
  const emptyMark = /<(strong|em|s|u|sup|mark|code|kbd|a)(?:class|target)?[^>]*><\/\1>/g
  while (emptyMark.test(html)) html = html.replace(emptyMark, '')
  return html
}

test('whatever a page holds is in its file', { timeout: 30_000 }, () => {
  const storage = new EntityStorage({ os: 'linux' })
  storage.set('vault', 'document', { id: 'plan', title: 'Plan', filepath: '/v/Plan.md' })
  const context = createConversionContext(storage, 'vault', {}, error => {
    throw error
  })
  for (let count = 0; count < 500; count++) {
    const page = pages.next()
    const markdown = writeMarkdown(page, context)
    expect(seen(readMarkdown(markdown, context)), markdown).toBe(seen(page))
  }
})
