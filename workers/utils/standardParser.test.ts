import { Marked } from 'marked'
import { expect, test } from 'vitest'
import { writePageHtml } from '@/shared/pageHtml'
import { createConversionContext } from './ConversionContext'
import { EntityStorage } from './entityIndex/EntityStorage'
import { outlineOf } from './fixtures/outlineOf'
import { RandomPages } from './fixtures/RandomPages'
import { writeMarkdown } from './writer/writeMarkdown'

/**
 * Any other program must read from a file what the page says. Beyond the standard go only these forms of ours: a line
 * break separates paragraphs, "==" highlights, "$" and "$$" hold formulas, "[[" and "]]" a link to a page, an empty task
 * is a box, an empty line ends a list, and a line of "=" is text, though it makes a heading elsewhere.
 */
const marked = new Marked({ gfm: true })
const pages = new RandomPages(
  'word|a b|*|**|_|__|`|```|~~|a = b|[|]|](|(|)|<|&amp;|&|\\|!|#|# |- |1. |3. |> |---|+|[ ] |https://a.b|www.a.b|' +
    'a@b.co|"|.|é|日本|🎉|   |    |$$|$5',
  ['bold', 'italic', 'strike', 'underline', 'code', 'superscript', 'kbd', 'link'],
)

const count = Number(process.env.PAGES ?? 300)

test('a standard parser reads from a file what its page says', { timeout: 30_000 + count * 20 }, () => {
  const context = createConversionContext(new EntityStorage({ os: 'linux' }), 'vault', {}, error => {
    throw error
  })
  for (let at = 0; at < count; at++) {
    const page = pages.next()
    const markdown = writeMarkdown(page, context)
    expect(outlineOf(marked.parse(markdown) as string, true), markdown).toBe(outlineOf(writePageHtml(page), false))
  }
})
