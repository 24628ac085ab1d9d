import { expect, test } from 'vitest'
import { cleanDiagram, cleanPage, readDiagram } from './withoutOutsideContent'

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

test('a page shows links in place of pictures', () => {
  const html =
    '<p>Text</p><img src="https://spy.test/a?b&amp;c" alt="x"><mermaid-component expression="A@{ img: &quot;https://spy.test&quot; }"></mermaid-component>'
  expect(cleanPage(html)).toBe(
    '<p>Text</p><p><a href="https://spy.test/a?b&amp;c">https://spy.test/a?b&amp;c</a></p><mermaid-component expression="A"></mermaid-component>',
  )
})
