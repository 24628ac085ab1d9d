// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { readPageHtml } from './readPageHtml'
import { pageSchema } from './schema'
import { writePageHtml } from './writePageHtml'

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body as never

test.each([
  ['<p>a<br>b</p>', '<p>a</p><p>b</p>'],
  [
    '<table><tbody><tr><td>a<br><br>b</td><td>c</td></tr></tbody></table>',
    '<table><tbody><tr><td><p>a</p><p>b</p></td><td><p>c</p></td></tr></tbody></table>',
  ],
])('a line break ends its line and nothing else: %s', (html, lines) => {
  expect(writePageHtml(readPageHtml(html, pageSchema(), parse))).toBe(lines)
})
