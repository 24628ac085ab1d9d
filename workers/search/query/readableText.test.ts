import { expect, test } from 'vitest'
import { readableText } from './readableText'

const definitions = '\n\n[ci]: https://example.org/ci\n[Badge]: https://example.org/badge.svg'

test.each([
  { name: 'a badge', markdown: '# Tool [![Build][badge]][ci]', text: 'Tool Build' },
  { name: 'a badge with its address', markdown: '[![Build][badge]](https://example.org)', text: 'Build' },
  { name: 'a link by its own name', markdown: 'See [CI][] and [ci].', text: 'See CI and ci.' },
  { name: 'places in a list of lists', markdown: 'rows[0][1] = [ci2]', text: 'rows[0][1] = [ci2]' },
  { name: 'a task without words', markdown: '- [ ] milk\n- [ ]\nTea', text: 'milk\n\nTea' },
  { name: 'emphasis', markdown: '_old_, __new__ snake_case `_id_` _a', text: 'old, new snake_case _id_ _a' },
  {
    name: 'a link by its other name',
    markdown: 'Under the [[Fruit trees|tree]], ![[a.png|300]]',
    text: 'Under the tree, ',
  },
  {
    name: 'a table',
    markdown: '| Fruit | State |\n| --- | :-: |\n| Pear | ~~ripe~~ |',
    text: '  Fruit   State  \n\n  Pear   ripe  ',
  },
])('an excerpt shows $name as the page does', ({ markdown, text }) => {
  expect(readableText(markdown + definitions, {})).toBe(text + definitions)
})

test('what is found by the target of a link shows that target, and no other markup', () => {
  const markdown = 'Under the *old* [[Fruit trees|tree]] \\_apples\\_'
  expect(readableText(markdown, { fruit: ['content'] })).toBe('Under the old tree (Fruit trees) _apples_')
})
