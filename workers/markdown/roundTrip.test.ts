import { describe, expect, test } from 'vitest'
import { fixtureRecords, pageFixtures, withoutMadeIds } from '@/shared/pageHtml/fixtures'
import { signedLines } from '@/shared/pageHtml/fixtures/signedLines'
import type { EntityType } from '@/shared/constants'
import { EntityStorage } from './entityIndex/EntityStorage'
import { MarkdownConverter } from './MarkdownConverter'

function createConverter(): MarkdownConverter {
  const storage = new EntityStorage({ os: 'linux' })
  for (const [kind, records] of Object.entries(fixtureRecords)) storage.set('vault', kind as EntityType, records)
  return new MarkdownConverter(storage, error => {
    throw error
  })
}

const converter = createConverter()
const page = { filepath: '/home/ada/Notes/Page.md' }

describe.each(pageFixtures)('$name', ({ html, markdown }) => {
  test('becomes markdown', () => {
    expect(converter.parseHTMLtoMD('vault', [{ ...page, content: html }])).toEqual([markdown])
  })

  test('is read back', () => {
    const [read = ''] = converter.parseMDtoHTML('vault', [{ ...page, content: markdown }])
    // The empty paragraph below a last line of text is the end of that line.
    expect(withoutMadeIds(read)).toBe(withoutMadeIds(html).replace(/(?<=\s<\/p>)<p><\/p>$/, ''))
  })
})

test.each(signedLines)('the signs in "$line" are read as when they are typed', ({ line, html, inFile = html }) => {
  expect(converter.parseMDtoHTML('vault', [{ ...page, content: line }])).toEqual([`<p>${inFile}</p>`])
  const [written = ''] = converter.parseHTMLtoMD('vault', [{ ...page, content: `<p>${html}</p>` }])
  expect(converter.parseMDtoHTML('vault', [{ ...page, content: written }])).toEqual([`<p>${html}</p>`])
})

test.each(['jira-link id="MOON-2"', 'github-link id="github_Issue/acme/app/issues/5"', 'linear-link id="x"'])(
  'an address with any signs stays as it is in a mention: %s',
  element => {
    const signs = String.raw`!#$%&amp;'()*+,-./:;=?@[\]^_{|}~ \) \\ %7C &amp;amp; &amp;copy; **a** __b__ ](`.replaceAll(
      ' ',
      'x',
    )
    const url = `https://github.com/acme/app/issues/5?q=${signs}\\`
    const [written = ''] = converter.parseHTMLtoMD('vault', [{ ...page, content: `<p><${element} url="${url}"/></p>` }])
    expect(converter.parseMDtoHTML('vault', [{ ...page, content: written }])[0]).toContain(`url="${url}"`)
  },
)

test.each([
  { name: 'numbers on the right', sides: ['', 'right'], written: '---:' },
  { name: 'numbers on the right below a centred name', sides: ['center', 'right'], written: '---:' },
  { name: 'a centred name', sides: ['center', ''], written: ':---:' },
  { name: 'a title above the name', sides: ['', '', 'right', 'right', 'right'], written: '---:' },
  { name: 'a number among words', sides: ['', 'right', '', ''], written: '---' },
])('a column with $name is $written in the file', ({ sides, written }) => {
  const rows = sides.map(side => `<tr><td style="text-align: ${side}"><p>a</p></td></tr>`)
  const content = `<table>${rows[0]!.replaceAll('td', 'th')}<tr><td></td></tr>${rows.slice(1).join('')}</table>`
  const below = '| a |\n'.repeat(sides.length - 1)
  expect(converter.parseHTMLtoMD('vault', [{ ...page, content }])).toEqual([`| a |\n|${written}|\n|  |\n${below}`])
})

test.each([
  { name: 'a line separator', text: 'a\u2028b' },
  { name: 'a mention whose name ends with a backslash', text: '<inline-event id="e" name="C:\\"></inline-event>' },
])('$name leaves its line what it is', ({ text }) => {
  const task = `<div data-type="taskItemContent" completed="false">${text}</div>`
  const content = `<h2>${text}</h2><ul><li><p>${text}</p></li><li>${task}</li></ul><p>${text}</p>`
  const [written = ''] = converter.parseHTMLtoMD('vault', [{ ...page, content }])
  const [read = ''] = converter.parseMDtoHTML('vault', [{ ...page, content: written }])
  expect(withoutMadeIds(read)).toBe(withoutMadeIds(content))
})

test.each([
  {
    name: 'a label',
    html: '<p>a <hashtag id="l1"></hashtag> <hashtag id="l2"></hashtag></p>',
    markdown: 'a #garden #l2\n',
  },
  {
    name: 'a callout',
    html:
      '<details><summary type="warning" open="false">Frost</summary><div data-type="detailsContent"><p>a</p><p>b</p></div>' +
      '</details><p>c</p>',
    markdown: '> [!warning]- Frost\n> a\n> b\n\nc\n',
  },
  {
    name: 'a callout without an element around its text',
    html: '<details><summary>Frost</summary><p>a</p></details>',
    markdown: '> [!info]+ Frost\n> a\n',
  },
  {
    name: 'a task list',
    html:
      '<ul data-type="taskList"><li data-checked="true"><label><input type="checkbox"></label><div><p>a</p>' +
      '<ul data-type="taskList"><li data-checked="false"><p>b</p></li></ul></div></li></ul>',
    markdown: '- [x] a \n    - [ ] b \n',
  },
  {
    name: 'a line in which a template or an issue is being searched',
    html: '<p>#lima <template-picker id="new"></template-picker></p><p><jira-search></jira-search></p>',
    markdown: '#lima \n',
  },
  {
    name: 'a link to a page that was deleted long ago',
    html: '<p><inline-document-link id="gone" oc="#May|our days" title="Trip"></inline-document-link></p>',
    markdown: '[[Trip#May|our days]]\n',
  },
  {
    name: 'code that is an element of HTML',
    html: '<p><code>&lt;img src="a.png"&gt;</code></p>',
    markdown: '`<img src="a.png">`\n',
  },
  {
    name: 'a link that is its own address, beside text that looks like one',
    html: '<p><a href="https://a.org">https://a.org</a> b@1.2.3 c_d</p>',
    markdown: 'https://a.org b@1.2.3 c_d\n',
  },
  { name: 'a line break', html: '<p>a<br>b</p>', markdown: 'a\nb\n' },
  {
    name: 'a highlight in two colours',
    html: '<p><mark data-color="red">a</mark><mark data-color="blue">b</mark></p>',
    markdown: '==ab==\n',
  },
])('$name has one form', ({ html, markdown }) => {
  expect(converter.parseHTMLtoMD('vault', [{ content: html }])).toEqual([markdown])
})

test.each([
  { name: 'whose page was renamed', attributes: 'id="renamed" title="Old"', written: '[[New]]' },
  { name: 'whose page is gone', attributes: 'id="gone" title="Old"', written: '[[Old]]' },
  { name: 'whose page is not made yet', attributes: 'id="new"', written: '' },
])('a link $name leaves the rest of its line plain', ({ attributes, written }) => {
  const storage = new EntityStorage({ os: 'linux' })
  storage.set('vault', 'vault', { id: 'vault', filepath: '/v' })
  storage.set('vault', 'document', { id: 'renamed', title: 'New', filepath: '/v/New.md' })
  const line = `#work a_b:<inline-document-link ${attributes}></inline-document-link>`
  const content = `<p>${line}</p><ul><li><p>${line}</p></li></ul>`
  const [markdown] = new MarkdownConverter(storage, () => {}).parseHTMLtoMD('vault', [{ content }])
  expect(markdown).toBe(`#work a_b:${written}\n- #work a_b:${written}\n`)
})
