// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { cleanOutsideHtml } from './cleanOutsideHtml'

test.each([
  [
    'frames, forms and styles go',
    '<iframe src="https://a.example"></iframe><style>*{}</style><form><input>x</form>',
    'x',
  ],
  ['nothing runs', '<p onclick="x()" style="position:fixed" class="modal-container">a</p>', '<p>a</p>'],
  ['only the web is linked', '<a href="javascript:x()">a</a><a href="tel:1">b</a>', '<a>a</a><a>b</a>'],
  ['a path is one at the service', '<a href="/octo/app">a</a>', '<a href="https://git.example/octo/app">a</a>'],
  ['ticks stay, and rest', '<input type="checkbox" checked="">', '<input type="checkbox" checked="" disabled="">'],
])('%s', (_name, html, expected) => {
  const element = document.createElement('div')
  element.append(cleanOutsideHtml(html, 'https://git.example/octo/app/issues/1'))
  expect(element.innerHTML).toBe(expected)
})
