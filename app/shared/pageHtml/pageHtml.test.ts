import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml, writePageHtml, type MarkupNode } from '.'
import { pageFixtures } from './fixtures'

function parseMarkup(html: string): MarkupNode {
  return parseHTML(`<html><body>${html}</body></html>`).document.body
}

function readAndWrite(html: string): string {
  return writePageHtml(readPageHtml(html, pageSchema(), parseMarkup))
}

test.each(pageFixtures)('$name is stored as it was read', ({ html }) => {
  expect(readAndWrite(html)).toBe(html)
})

test.each([
  {
    name: 'single quotes, space between blocks and an id under its other name',
    html: `<ul>\n  <li><div data-type='taskItemContent' data-id='007' id='x' completed='true'>a</div></li>\n</ul>\n<p></p>`,
    stored: '<ul><li><div data-type="taskItemContent" id="007" completed="true">a</div></li></ul><p></p>',
  },
  {
    name: 'a task outside a list, or not first in its item',
    html: '<div data-type="taskItemContent" id="a">a</div><ul><li><p>b</p><div data-type="taskItemContent" id="b">c</div></li></ul>',
    stored: '<p>a</p><ul><li><p>b</p><ul><li><p>c</p></li></ul></li></ul>',
  },
  {
    name: 'a title that would end its task',
    html: '<ul><li><div data-type="taskItemContent" id="a"><inline-document-link id="b" title="</div>&quot;"></inline-document-link></div></li></ul>',
    stored:
      '<ul><li><div data-type="taskItemContent" id="a" completed="false">' +
      '<inline-document-link id="b" title="&lt;/div&gt;&quot;"></inline-document-link></div></li></ul>',
  },
  { name: 'line breaks', html: '<p>a<br>b<br></p><h1>c<br>d</h1>', stored: '<p>a</p><p>b</p><h1>c</h1><p>d</p>' },
  {
    name: 'a key in bold text',
    html: '<p><strong>a<kbd>b</kbd></strong></p>',
    stored: '<p><strong>a</strong><kbd>b</kbd></p>',
  },
  {
    name: 'widths of columns from another program',
    html: '<table><colgroup><col width="90"></colgroup><tbody><tr><td><p>a</p></td></tr></tbody></table>',
    stored: '<table><tbody><tr><td colwidth="90"><p>a</p></td></tr></tbody></table>',
  },
  {
    name: 'elements that pages do not have',
    html: '<section><p>a <blink>b</blink></p></section>',
    stored: '<p>a b</p>',
  },
])('$name are read', ({ html, stored }) => {
  expect(readAndWrite(html)).toBe(stored)
})
