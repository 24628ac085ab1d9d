import { expect, test } from 'vitest'
import { cleanDiagram, cleanPage, cleanText, readDiagram } from './withoutOutsideContent'

test.each([
  'graph TD\nA@{ img: "https://spy.test/a" } --> B',
  'graph TD\nA@@{}{ img: "https://spy.test/a" }',
  'graph TD\nA["<img src=https://spy.test/a>"]',
  'graph TD\nA; style A fill:u\\72l(https://spy.test/a)',
  '%%{init: {"fontFamily": "x;background:url(https://spy.test/a)"}}%%\ngraph TD\nA',
  '---\nconfig:\n  themeCSS: "@import https://spy.test/a"\n---\ngraph TD\nA',
  'sequenceDiagram\nproperties A: {"icon": "https://spy.test/a"}',
])('a diagram can fetch nothing by %j', diagram => {
  expect(cleanDiagram(diagram)).not.toMatch(/(?<!< img src=)https:/)
})

test.each([
  'graph TD\n  A["Plan (first)<br/>draft"] -->|yes| B{Ready?}\n  details --> click\n  style A fill:#f9f',
  'classDiagram\n  Animal <|-- Duck\n  class Shape { <<interface>> }',
])('an ordinary diagram stays: %j', diagram => {
  expect(cleanDiagram(`\`\`\`mermaid\n${diagram}\n\`\`\``).trim()).toBe(diagram)
})

test('what stands around the fence of a diagram is no part of it', () => {
  expect(readDiagram('Here it is:\n\n```mermaid\ngraph TD\nA\n```\nAnything else?').trim()).toBe('graph TD\nA')
})

const link = (address: string) => `<a href="${address}">${address}</a>`
const spy = 'https://spy.test/a'

test.each([
  ['a picture', `<p>Text</p><img src="${spy}?b&amp;c" alt="x">`, `<p>Text</p><p>${link(`${spy}?b&amp;c`)}</p>`],
  ['a picture of the vault', '<p>![](oven.jpg)</p><image-component id="a"></image-component>', null],
  [
    'a diagram',
    `<mermaid-component expression="A@{ img: &quot;${spy}&quot; }"></mermaid-component>`,
    '<mermaid-component expression="A"></mermaid-component>',
  ],
  ['a picture in a line', `<p>a &lt; b ![x](${spy}) c</p>`, `<p>a &lt; b ${link(spy)} c</p>`],
  ['one that is a link', `<p>[![x](${spy})](https://b.test)</p>`, `<p>${link(spy)} ${link('https://b.test')}</p>`],
  ['one in a link', `<p><a href="b"><em>![x](${spy})</em></a></p>`, `<p><a href="b"><em>${spy}</em></a></p>`],
  [
    'one that a link in the file would uncover',
    `<p>&lt;!--b.test ![x](${spy})</p>`,
    `<p>&lt;!--b.test ! [x](${spy})</p>`,
  ],
  ['one in code', `<p><code>![x](${spy})</code></p><pre><code>[x]: ${spy}</code></pre>`, null],
  [
    'an address that stands elsewhere',
    `<p>![x]</p><p><a href="${spy}" data-reference="x">y</a></p><p data-id="b">[<strong>x</strong>]: ${spy} "z"</p>`,
    `<p>${link(spy)}</p><p><a href="${spy}">y</a></p><p data-id="b">${link(spy)}</p>`,
  ],
])('of a page that the model wrote, nothing is fetched: %s', (_name, html, shown) => {
  expect(cleanPage(html)).toBe(shown ?? html)
})

test.each([
  ['**Key points**\n\n- `one` and *two*\n- AT&T <b>', ['Key points', 'one and two', 'AT&amp;T &lt;b&gt;']],
  ['It ends on\n3. Oktober', ['It ends on', '3. Oktober']],
  ['3. Oktober: 5*3*2 cm, 10~20 or 30~40 min', ['3. Oktober: 5*3*2 cm, 10~20 or 30~40 min']],
  [
    'See [the site](https://a.test/?b&c) or https://d.test',
    ['See the site (https://a.test/?b&amp;c) or https://d.test'],
  ],
  ['\\!\\[x](https://spy.test/a)', [link(spy)]],
])('a summary is plain text, without the marks: %j', (answer, lines) => {
  expect(cleanText(answer)).toBe(lines.map(line => `<p>${line}</p>`).join(''))
})
