import { expect, test } from 'vitest'
import type { SharedPage } from '@/shared/cloud/sharing'
import { writePublicPage } from './writePublicPage'

const thisYear = new Date().getFullYear()
const page: SharedPage = {
  ...{ id: 'p', sharingUuid: 's', title: 'Trip', content: '' },
  documents: [{ id: 'open', title: 'Rome & <b>', sharingUuid: 'rome' }],
  events: [
    { id: 'lunch', summary: 'Lunch', start: { dateTime: '2020-01-05T12:00:00Z' }, end: null },
    { id: 'fair', summary: '', start: { date: `${thisYear}-03-05` }, end: { date: `${thisYear}-03-08` } },
  ],
}
const write = (content: string) =>
  writePublicPage({ ...page, content }, new Map([['a/b', { width: 400, height: 300 }]]))

test.each([
  {
    name: 'links name what is public and nothing else',
    content: '<inline-document-link></inline-document-link><inline-document-link id="open"></inline-document-link>',
    body:
      '<span class="page sign">Private document</span>' +
      '<a class="page sign" href="/d/rome">Rome &amp; &lt;b&gt;</a>',
  },
  {
    name: 'headings of one name have an address each',
    content: '<h2>Next steps!</h2><h2><b>Next</b> steps</h2>',
    body: '<h2 id="next-steps">Next steps!</h2><h2 id="next-steps-1"><b>Next</b> steps</h2>',
  },
  {
    name: 'a picture leaves its place free, in the width that was chosen',
    content: '<image-component id="a/b" alt="c" width="200"></image-component>',
    body: '<img loading="lazy" src="/api/images/sharing/s/a%2Fb" alt="c" width="200" height="150">',
  },
  {
    name: 'a picture that the backend does not have is told by its description',
    content: '<image-component id="gone" alt="A &lt;lake&gt;"></image-component><img alt="b">',
    body: '<span class="missing">A &lt;lake&gt;</span><span class="missing">b</span>',
  },
  {
    name: 'an hour is told in UTC, for a script that knows better',
    content: '<inline-event id="lunch"></inline-event>',
    body:
      '<span class="event sign">Lunch<span class="date"> <time datetime="2020-01-05T12:00:00.000Z" ' +
      'data-end="2020-01-05T12:00:00.000Z" data-shape="anyYear">5 Jan 2020, 12:00 UTC</time></span></span>',
  },
  {
    name: 'days are told without a script',
    content: '<inline-event id="fair"></inline-event><inline-event></inline-event>',
    body:
      '<span class="event sign">Untitled<span class="date"> 5 Mar - 7 Mar</span></span>' +
      '<span class="event sign">Event deleted</span>',
  },
  {
    name: 'the date of a task stands behind its words',
    content:
      '<div data-type="taskItemContent" completed="true" start="date:36000000" rrule="RRULE:FREQ=DAILY">mow</div>',
    body: '<div class="task done">mow<span class="date"> every day</span></div>',
  },
  {
    name: 'columns keep their side without a style of their own',
    content: '<td colspan="2" style="text-align: right"><p>9</p></td>',
    body: '<td class="right" colspan="2"><p>9</p></td>',
  },
  {
    name: 'a formula that cannot be read stays as it was written',
    content: String.raw`<inline-katex-component expression="\frac{&lt;"></inline-katex-component>`,
    body: String.raw`<code>\frac{&lt;</code>`,
  },
])('of a published page, $name', ({ content, body }) => {
  expect(write(content).body).toBe(body)
})

test('a formula keeps its lines', () => {
  const { body } = write(String.raw`<block-katex-component expression="a \\ b"></block-katex-component>`)
  expect(body.match(/<mtr>/g)).toHaveLength(2)
})

test('where its address is sent, a page is told by its first words', () => {
  const content = '<image-component id="a" alt="IMG_1.jpg"></image-component><p>To <inline-document-link id="open">'
  expect(write(content)).toMatchObject({ title: 'Trip', description: 'To Rome & <b>' })
})

test('a page that is made to take long does not', () => {
  const formula = (expression: string) => `<inline-katex-component expression="${expression}"></inline-katex-component>`
  const copies = String.raw`\def\a#1{${'#1'.repeat(20)}}` + String.raw`\a{${'x'.repeat(1000)}}`.repeat(9)
  for (const piece of ['<h1>', '</div>', '<div data-type="taskItemContent" start="dateTime:1">', formula('x')].concat(
    [copies, `${copies}}`, '{'.repeat(9000)].map(formula),
  )) {
    const started = performance.now()
    write(piece.repeat(400_000 / piece.length))
    expect(performance.now() - started, piece.slice(0, 60)).toBeLessThan(2000)
  }
})
