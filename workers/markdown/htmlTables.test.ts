import { Marked } from 'marked'
import { expect, test } from 'vitest'
import { fixtureRecords } from '@/shared/pageHtml/fixtures'
import type { EntityType } from '@/shared/constants'
import { EntityStorage } from './entityIndex/EntityStorage'
import { MarkdownConverter } from './MarkdownConverter'

const page = { filepath: '/home/ada/Notes/Page.md' }

function createConverter(records: object): MarkdownConverter {
  const storage = new EntityStorage({ os: 'linux' })
  for (const [kind, known] of Object.entries(records)) storage.set('vault', kind as EntityType, known as [])
  return new MarkdownConverter(storage, error => {
    throw error
  })
}

const converter = createConverter(fixtureRecords)
/** It has read the same folder, and made records of its own. */
const { vault, document, image } = fixtureRecords
const anew = (records: { id: string }[] = []) => records.map(record => ({ ...record, id: `new-${record.id}` }))
const newInstallation = createConverter({ vault, document: anew(document), device_media: image })

const link = '<a target="_blank" rel="noopener noreferrer nofollow" spellcheck="false"'
const formula = (name: string) =>
  `<${name}-katex-component expression="a&lt;b \\text{&quot;}"></${name}-katex-component>`
const task = '5c0a86a3-3a3e-4b0c-9d43-0f3f8d5f1c22'

interface Content {
  name: string
  html: string
  /** What other programs find in the cell. */
  shown: string
  isOnlyHere?: boolean
}

const contents: Content[] = [
  {
    name: 'a picture',
    html: '<image-component id="image-harbour" alt="The harbour" width="300"></image-component>',
    shown: '<img src="Work/harbour%20%281%29.png" alt="The harbour" width="300">',
  },
  {
    name: 'a picture on the web',
    html: '<img src="https://example.org/a.png?b&amp;c" alt="">',
    shown: '<img src="https://example.org/a.png?b&amp;c" alt="">',
  },
  {
    name: 'a picture that is a link',
    html: '<p>[![The "lake" &amp; I|300](https://example.org/a.png?b&amp;c)](https://example.org/)</p>',
    shown:
      '<p><a href="https://example.org/"><img src="https://example.org/a.png?b&amp;c" alt="The &quot;lake&quot; &amp; I" width="300"></a></p>',
  },
  {
    name: 'a formula',
    html: `<p>so ${formula('inline')}</p>${formula('block')}`,
    shown:
      '<p>so <span class="math">$a&lt;b \\text{&quot;}$</span></p><div class="math">$$a&lt;b \\text{&quot;}$$</div>',
  },
  {
    name: 'a formula with signs that mean something in a replacement',
    html: '<p><inline-katex-component expression="a@b * $1"></inline-katex-component></p>',
    shown: '<p><span class="math">$a@b * $1$</span></p>',
  },
  { name: 'text like a formula', html: '<p>$x$ and **y** </p>', shown: '<p>$x$ and **y** </p>' },
  {
    name: 'a link to a page',
    html: '<p>see <strong><inline-document-link id="page-plan" title="Plan"></inline-document-link></strong></p>',
    shown: '<p>see <strong><a href="Work/Plan.md">Plan</a></strong></p>',
  },
  {
    name: 'a link to a part of a page, in other words',
    html: '<p><inline-document-link id="page-plan" oc="#My goals|the &lt;goals&gt;" title="Plan"></inline-document-link></p>',
    shown: '<p><a href="Work/Plan.md#My%20goals">the &lt;goals&gt;</a></p>',
  },
  {
    name: 'two links that touch each other',
    html: '<p><inline-document-link id="page-plan" title="Plan"></inline-document-link><inline-document-link id="page-plan" title="Plan"></inline-document-link></p>',
    shown: '<p><a href="Work/Plan.md">Plan</a><a href="Work/Plan.md" title=" ">Plan</a></p>',
  },
  {
    name: 'an ordinary link to a page',
    html: `<p>${link} href="Work/Plan.md">a</a></p>`,
    shown: '<p><a href="Work/Plan.md" title="Work/Plan.md">a</a></p>',
  },
  {
    name: 'a page that is shown',
    html: '<p><inline-document-link id="page-plan" preview="true" title="Plan"></inline-document-link></p>',
    shown: '<p><a href="Work/Plan.md" title="preview:velnor/embed">Plan</a></p>',
  },
  {
    name: 'a link to a page that is still to come',
    html: '<p><inline-document-link id="page-trip" title="Trip"></inline-document-link></p>',
    shown: '<p><inline-document-link id="page-trip" title="Trip">Trip</inline-document-link></p>',
  },
  {
    name: 'a link on the web',
    html: `<p>${link} href="https://example.org/?a&amp;b" title="Tip">here</a></p>`,
    shown: '<p><a href="https://example.org/?a&amp;b" title="Tip">here</a></p>',
  },
  {
    name: 'a link with such signs',
    html: `<p>${link} href="mailto:a@b.org">a</a> ${link} href="https://b.org/@1,2/$&amp;*">b</a> @*$1</p>`,
    shown: '<p><a href="mailto:a@b.org">a</a> <a href="https://b.org/@1,2/$&amp;*">b</a> @*$1</p>',
  },
  {
    name: 'a mention of an issue',
    html: '<p><linear-link url="https://linear.app/t/issue/T-1/a" id="linear_BIssue/o/t/1" title="Do [it]" identifier="T-1"></linear-link></p>',
    shown:
      '<p><a href="https://linear.app/t/issue/T-1/a" title="preview:velnor/linear/linear_BIssue/o/t/1">T-1 Do [it]</a></p>',
  },
  {
    name: 'a mention of an event',
    html: '<p><inline-event id="event-gone" name="Review &amp; plan" day="2024-01-05"></inline-event></p>',
    shown:
      '<p><inline-event id="event-gone" name="Review &amp; plan" day="2024-01-05">Review &amp; plan</inline-event></p>',
  },
  {
    name: 'tasks with a label',
    html:
      `<ul><li><div data-type="taskItemContent" id="${task}" completed="true" start="date:1735689600000">water #garden</div></li>` +
      `<li><div data-type="taskItemContent" id="${task}" completed="false"></div></li></ul>`,
    shown:
      `<ul><li><div data-type="taskItemContent" id="${task}" start="date:1735689600000"><input type="checkbox" checked> water #garden</div></li>` +
      `<li><div data-type="taskItemContent" id="${task}"><input type="checkbox"> </div></li></ul>`,
  },
  {
    name: 'code',
    html: '<pre><code class="language-js">if (a &lt; b) {\n\n\treturn "c"\n}</code></pre>',
    shown: '<pre><code class="language-js">if (a &lt; b) {&#10;&#10;\treturn "c"&#10;}</code></pre>',
  },
  {
    name: 'a diagram',
    html: '<mermaid-component expression="graph TD\\n\tA--&gt;B"></mermaid-component>',
    shown: '<pre><code class="language-mermaid">graph TD&#10;\tA--&gt;B</code></pre>',
  },
  {
    name: 'a video',
    html:
      '<div data-youtube-video=""><iframe width="1280" height="720" allowfullscreen="true" autoplay="false" ' +
      'disablekbcontrols="false" enableiframeapi="false" endtime="0" ivloadpolicy="0" loop="false" modestbranding="false" ' +
      'origin="" playlist="" src="https://www.youtube.com/embed/aqz-KE-bpKQ" start="9" open="true"></iframe></div>',
    shown:
      '<img src="https://www.youtube.com/watch?v=aqz-KE-bpKQ&amp;t=9" alt="https://www.youtube.com/watch?v=aqz-KE-bpKQ&amp;t=9">',
  },
  {
    name: 'a list with a heading and a quote',
    html: `<h2>a</h2><ul><li><p>b</p><ol start="3"><li><p>c</p></li></ol></li></ul><blockquote><p>d</p></blockquote>`,
    shown: `<h2>a</h2><ul><li><p>b</p><ol start="3"><li><p>c</p></li></ol></li></ul><blockquote><p>d</p></blockquote>`,
  },
]

/** With joined cells, so that markdown has no form for it. */
const tableOf = (cell: string) =>
  `<table><tbody><tr><td colspan="2">${cell}</td></tr><tr><td><p>b</p></td><td><p>c</p></td></tr></tbody></table>`

test.each(contents)('$name in a table that has to be HTML is there for everybody', ({ html, shown }) => {
  const content = `${tableOf(html)}<p></p>`
  const [written = ''] = converter.parseHTMLtoMD('vault', [{ ...page, content }])
  expect(written).toBe(`${tableOf(shown)}\n`)
  expect(new Marked({ gfm: true }).parse(written)).toBe(written)
  expect(converter.parseMDtoHTML('vault', [{ ...page, content: written }])).toEqual([content])

  const [readAnew = ''] = newInstallation.parseMDtoHTML('vault', [{ ...page, content: written }])
  const withoutIds = (text: string) => text.replace(/(<(?:image-component|inline-document-link) id=")[^"]*/g, '$1')
  expect(withoutIds(readAnew)).toBe(withoutIds(content))
  expect(readAnew).not.toMatch(/id="(?:image-|page-plan)/)
  expect(newInstallation.parseHTMLtoMD('vault', [{ ...page, content: readAnew }])).toEqual([written])
})

test.each(contents)(
  '$name in the file of a former version is named for others with the next change',
  ({ html, shown }) => {
    const former = `${tableOf(html).replaceAll('\n', '&#10;')}\n\nbelow\n`
    const [read = ''] = converter.parseMDtoHTML('vault', [{ ...page, content: former }])
    expect(read).toBe(`${tableOf(html)}<p>below</p>`)
    const write = (content: string) =>
      converter.parseHTMLtoMD('vault', [{ ...page, content, mdContent: former, storedContent: read }])[0]
    expect(write(read.replace('below', 'changed'))).toBe(`${tableOf(shown)}\n\nchanged\n`)
    expect(write(read.replace('<p>b</p>', '<p>new</p>'))).toBe(
      `${tableOf(shown).replace('<p>b</p>', '<p>new</p>')}\n\nbelow\n`,
    )
  },
)
