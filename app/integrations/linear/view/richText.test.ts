/*
 * Checks the HTML that is written for single nodes and for markdown, with the addresses of files
 * swapped for their signed ones.
 */
import { expect, test } from 'vitest'
import { markdownToHtml, richTextToHtml } from './richText'

const text = (words: string, ...marks: object[]) => ({ type: 'text', text: words, marks })

// Each pair is a node and its HTML. The first mark ends up innermost, an address that is neither
// web nor mail gives no link, and an unknown node keeps only its content.
test.each([
  [
    text('<b>', { type: 'strong' }, { type: 'link', attrs: { href: 'https://a.example/"' } }),
    '<a href="https://a.example/&quot;"><strong>&lt;b&gt;</strong></a>',
  ],
  [{ type: 'video', attrs: { src: 'file:///etc/passwd', title: 'Demo' } }, '<p>Demo</p>'],
  [
    { type: 'image', attrs: { src: 'https://files.example/1' } },
    '<img src="https://files.example/1?signature=x" alt="">',
  ],
  [
    {
      type: 'todo_item',
      attrs: { done: true },
      content: [{ type: 'suggestion_userMentions', attrs: { label: 'ann' } }],
    },
    '<li><input type="checkbox" checked><b>@ann</b></li>',
  ],
  [{ type: 'something_new', content: [text('is kept')] }, 'is kept'],
])('%j', (node, html) => {
  // The doc around the node has no tag of its own, so it adds nothing to the expected HTML.
  expect(richTextToHtml({ type: 'doc', content: [node] }, ['https://files.example/1?signature=x'])).toBe(html)
})

test('markdown becomes a text whose files open', async () => {
  const html = await markdownToHtml('**See** ![](https://files.example/1)', ['https://files.example/1?signature=x'])
  expect(html.trim()).toBe('<p><strong>See</strong> <img src="https://files.example/1?signature=x" alt=""></p>')
})
