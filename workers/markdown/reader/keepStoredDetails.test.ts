import { expect, test } from 'vitest'
import { EntityStorage } from '../entityIndex/EntityStorage'
import { MarkdownConverter } from '../MarkdownConverter'

const converter = new MarkdownConverter(new EntityStorage({ os: 'linux' }), error => {
  throw error
})

/** The stored page after another program has changed its file. */
function changeFile(storedContent: string, change: (markdown: string) => string): string {
  const [markdown = ''] = converter.parseHTMLtoMD('vault', [{ content: storedContent }])
  return converter.parseMDtoHTML('vault', [{ content: change(markdown), storedContent }])[0]!
}

const task = (id: string, text: string, completed = false) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}">${text}</div></li>`
const coloured =
  '<mark class="text-highlight" data-color="red" style="background-color: red; color: inherit">red</mark>'

test('a page whose file says the same stays as it is', () => {
  const page =
    `<h1 data-id="h">Title</h1><p>${coloured}</p><ul>${task('a', coloured)}</ul><table><tbody><tr><td colwidth="200">` +
    '<p>wide</p></td></tr></tbody></table><p></p>'
  expect(changeFile(page, markdown => markdown)).toBe(page)
})

test.each([
  {
    name: 'ticked',
    change: (text: string) => text.replace('[ ] two', '[x] two'),
    tasks: ['a one', 'b two', 'c three'],
  },
  { name: 'reworded', change: (text: string) => text.replace('two', '2'), tasks: ['a one', 'b 2', 'c three'] },
  {
    name: 'made bold',
    change: (text: string) => text.replace('two', '**two**'),
    tasks: ['a one', 'b <strong>two', 'c three'],
  },
  { name: 'removed', change: (text: string) => text.replace('- [ ] two \n', ''), tasks: ['a one', 'c three'] },
  { name: 'moved', change: () => '- [ ] three\n- [ ] one\n- [ ] two', tasks: ['c three', 'a one', 'b two'] },
])('a task that was $name keeps its id, and so do the others', ({ change, tasks }) => {
  const html = changeFile(`<ul>${task('a', 'one')}${task('b', 'two')}${task('c', 'three')}</ul><p></p>`, change)
  const found = [...html.matchAll(/ id="([^"]*)" completed="\w+">((?:<strong>)?[^<]*)/g)].map(
    ([, id, text]) => `${id} ${text}`,
  )
  expect(found).toEqual(tasks)
})

test('a task that takes over the words of one that repeats does not take its id', () => {
  const water = task('a', 'water').replace('">water', '" rrule="FREQ=DAILY">water')
  const html = changeFile(`<ul>${water}${task('b', 'call')}</ul><p></p>`, text =>
    text.replace('water', 'water roses').replace('call', 'water'),
  )
  expect([...html.matchAll(/ id="([^"]*)"/g)].map(([, id]) => id)).toEqual(['a', 'b'])
})
