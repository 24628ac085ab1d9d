import { expect, test } from 'vitest'
import { mergeDays } from './mergeDays'

const task = (id: string, text: string, more = 'completed="false"', inside = '') =>
  `<li><div data-type="taskItemContent" id="${id}" ${more}>${text}</div>${inside}</li>`
const done = 'completed="true"'
/** The template, or a device's own copy of it. */
const day = (id: string, { water = '', today = '<p></p>', notes = '<p></p>' } = {}) =>
  `<h2 data-id="${id}">Today</h2><ul>${task(`${id}1`, 'Water', water || undefined)}${task(`${id}2`, '')}</ul>` +
  `${today}<h2 data-id="${id}">Notes</h2>${notes}`

interface Case {
  name: string
  older: string
  other: string
  template?: string
  merged: string
}

test.each<Case>([
  { name: 'a template that nobody has touched', older: day('a'), other: day('b'), merged: day('a') },
  { name: 'a tick here', older: day('a', { water: done }), other: day('b'), merged: day('a', { water: done }) },
  { name: 'a tick there', older: day('a'), other: day('b', { water: done }), merged: day('a', { water: done }) },
  {
    name: 'words in different places of the template',
    older: day('a', { today: '<p>Run</p>' }),
    other: day('b', { notes: '<p>Moon</p><p></p><p>Stars</p>' }),
    merged: day('a', { today: '<p>Run</p>', notes: '<p>Moon</p><p></p><p>Stars</p>' }),
  },
  {
    name: 'words at one place of the template',
    older: day('a', { notes: '<p>Sun</p>' }),
    other: day('b', { notes: '<p>Moon</p>' }),
    merged: day('a', { notes: '<p>Sun</p><p>Moon</p>' }),
  },
  {
    name: 'two texts with nothing in common but empty lines',
    template: '',
    older: '<p>one</p><p></p><p>two</p>',
    other: '<p>three</p><p></p><p>four</p>',
    merged: '<p>one</p><p></p><p>two</p><p>three</p><p></p><p>four</p>',
  },
  {
    name: 'one in which nobody has written',
    template: '',
    older: '<p></p>',
    other: '<p>one</p>',
    merged: '<p>one</p>',
  },
  {
    name: 'a list that both have gone on with',
    template: `<ul>${task('t', 'Pack', undefined, `<ul>${task('t1', 'Map')}</ul>`)}</ul>`,
    older: `<ul>${task('a', 'Pack', undefined, `<ul>${task('a1', 'Map')}</ul>`)}${task('a2', 'Run')}</ul>`,
    other: `<ul>${task('b', 'Pack', done, `<ul>${task('b1', 'Map', done)}</ul>`)}${task('b2', 'Swim')}</ul>`,
    merged: `<ul>${task('a', 'Pack', done, `<ul>${task('a1', 'Map', done)}</ul>`)}${task('a2', 'Run')}${task('b2', 'Swim')}</ul>`,
  },
  {
    name: 'a task with two dates',
    template: '',
    older: `<ul>${task('a', 'Call', 'completed="false" start="date:1"')}</ul>`,
    other: `<ul>${task('b', 'Call', 'completed="false" start="date:2"')}</ul>`,
    merged:
      `<ul>${task('a', 'Call', 'completed="false" start="date:1"')}` +
      `${task('b', 'Call', 'completed="false" start="date:2"')}</ul>`,
  },
  {
    name: 'lines and tasks whose words occur in others',
    template: '',
    older: `<p>pay rent to Ben</p><p>lunch with Anna</p><ul>${task('a', 'milk and tea')}</ul>`,
    other: `<p>pay Ben</p><p>lunch with Ann</p><ul>${task('b', 'milk')}</ul>`,
    merged:
      `<p>pay rent to Ben</p><p>lunch with Anna</p><ul>${task('a', 'milk and tea')}</ul>` +
      `<p>pay Ben</p><p>lunch with Ann</p><ul>${task('b', 'milk')}</ul>`,
  },
  {
    name: 'a template of half-filled lines',
    template: '<p>Mood:</p><p>Slept hours</p><p>Thanks to</p>',
    older: '<p>Mood: good</p><p>Slept hours</p><p>Thanks to Ann</p>',
    other: '<p>Mood:</p><p>Slept 8 hours</p><p>Thanks to Ben</p>',
    merged: '<p>Mood: good</p><p>Slept 8 hours</p><p>Thanks to Ann Ben</p>',
  },
  {
    name: 'a line that another template says',
    template: '<p>Mood:</p>',
    older: '<p>Mood:</p>',
    other: '<p>Mood:</p><p>Weather:</p>',
    merged: '<p>Mood:</p><p>Weather:</p>',
  },
])('of two pages of a day one is made: $name', ({ older, other, template = day('t'), merged }) => {
  const templates = ['<h2>Today</h2><p>Feeling:</p><h2>Notes</h2>', template, '<p>Mood:</p><p>Weather:</p>']
  expect(mergeDays(templates, older, other)).toBe(merged)
  expect(mergeDays(templates, merged, other)).toBe(merged)
})
