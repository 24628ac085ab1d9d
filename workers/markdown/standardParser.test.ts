import type { Node } from '@tiptap/pm/model'
import { Marked } from 'marked'
import { expect, test } from 'vitest'
import { readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { pageSchema } from '@/shared/pageHtml/schema'
import { createConversionContext } from './ConversionContext'
import { EntityStorage } from './entityIndex/EntityStorage'
import { outlineOf } from './fixtures/outlineOf'
import { RandomPages } from './fixtures/RandomPages'
import { readMarkup } from './readMarkup'
import { writeMarkdown } from './writer/writeMarkdown'

/**
 * Other programs must read from a file what its page says. They differ from us only in these points:
 *
 * - A line break separates paragraphs here, and an empty line ends a list.
 * - `==a==` is highlighted, `$x$` and `$$x$$` are formulas, and `[[Plan]]` is a link to a page.
 * - A task without a text is a task here, and the text "[ ]" elsewhere.
 * - A line of "=" is text here, and makes a heading of the line above it elsewhere.
 * - An indented line below a list is text here, and a further block of the last item elsewhere.
 */
const marked = new Marked({ gfm: true })
const indentedText = /\n[> ]*\n[> ]* {2,}(?!(?:-|\d+\.) )[^\s>]/

const context = createConversionContext(new EntityStorage({ os: 'linux' }), 'vault', {}, error => {
  throw error
})

function expectSame(page: Node): void {
  const markdown = writeMarkdown(page, context)
  if (indentedText.test(markdown)) return
  expect(outlineOf(marked.parse(markdown) as string, true), markdown).toBe(outlineOf(writePageHtml(page), false))
}

/** `PAGES=30000 SEED=2` for many more of them. */
const count = Number(process.env.PAGES ?? 300)

test('a standard parser reads from a file what its page says', { timeout: 30_000 + count * 20 }, () => {
  const pages = new RandomPages(
    'word|a b|*|**|_|__|`|```|~~|a = b|[|]|](|(|)|<|&amp;|&|\\|!|#|# |- |1. |3. |> |---|+|[ ] |https://a.b|www.a.b|' +
      'a@b.co|"|.|é|日本|🎉|   |    |$$|$5|c[](x)|![]()',
    ['bold', 'italic', 'strike', 'underline', 'code', 'superscript', 'kbd', 'link'],
    [],
    Number(process.env.SEED ?? 1),
  )
  for (let at = 0; at < count; at++) expectSame(pages.next())
})

test.each([
  { name: 'an indented line below an empty item', html: '<ul><li><p></p></li></ul><p>    far in</p>' },
  { name: 'a line that would make a table of the one above', html: '<p>a</p><p>|---|</p>' },
  { name: 'two dashes above a name', html: '<p>Bye</p><p>-- </p><p>Ada</p>' },
  { name: 'a line of underscores in a list', html: '<ul><li><p>____</p></li></ul>' },
  { name: 'code with a backtick in a link', html: '<p><a href="https://a.b"><code>c`d</code> e</a></p>' },
  { name: 'a name in angle brackets on a line of its own', html: '<p>&lt;name&gt;</p><p>below</p>' },
])('$name is there what it is here', ({ html }) => expectSame(readPageHtml(html, pageSchema(), readMarkup)))
