/*
 * Checks how two pages of one day become one, and how later changes of one of them reach the
 * joined page. joinDays matches lines by their words, since each device gives its tasks ids of its
 * own. takeChanges then compares the other page with its former text, and withTasksOf hands ids
 * over to a copy before joinContent sees it. The expected pages carry the ids of our side.
 */
import { expect, test } from 'vitest'
import { joinContent } from './joinContent'
import { joinDays, takeChanges, withTasksOf } from './joinDays'

/**
 * Passing undefined for the attributes gives an unticked task, which lets a case fill in the
 * nested list alone.
 */
const task = (id: string, text: string, more = 'completed="false"', inside = '') =>
  `<li><div data-type="taskItemContent" id="${id}" ${more}>${text}</div>${inside}</li>`
/**
 * Takes the place of the whole attribute string, so it must name the completed attribute itself.
 */
const done = 'completed="true"'
/** A device's own copy of the template. */
const day = (id: string, { water = '', today = '<p></p>', notes = '<p></p>' } = {}) =>
  `<h2 data-id="${id}">Today</h2><ul>${task(`${id}1`, 'Water', water || undefined)}${task(`${id}2`, '')}</ul>` +
  `${today}<h2 data-id="${id}">Notes</h2>${notes}`

interface Case {
  name: string
  ours: string
  theirs: string
  /**
   * A text both pages may have begun with. It lets a shorter line count as the beginning of a
   * longer one: "Mood:" is known, so "Mood: good" replaces it, while "Thanks to Ann" is not, so
   * "Thanks to Ben" stays beside it.
   */
  known?: string
  joined: string
}

// The two dated "Call" tasks have the same key, because keyOf leaves attributes out, yet their
// dates differ and both stay. Empty lines get a different key on each side, so they never tie
// unrelated texts together.
test.each<Case>([
  { name: 'a template that nobody has touched', ours: day('a'), theirs: day('b'), joined: day('a') },
  { name: 'a tick here', ours: day('a', { water: done }), theirs: day('b'), joined: day('a', { water: done }) },
  { name: 'a tick there', ours: day('a'), theirs: day('b', { water: done }), joined: day('a', { water: done }) },
  {
    name: 'words in different places of the template',
    ours: day('a', { today: '<p>Run</p>' }),
    theirs: day('b', { notes: '<p>Moon</p><p></p><p>Stars</p>' }),
    joined: day('a', { today: '<p>Run</p>', notes: '<p>Moon</p><p></p><p>Stars</p>' }),
  },
  {
    name: 'two texts with nothing in common but empty lines',
    ours: '<p>one</p><p></p><p>two</p>',
    theirs: '<p>three</p><p></p><p>four</p>',
    joined: '<p>one</p><p></p><p>two</p><p>three</p><p></p><p>four</p>',
  },
  {
    name: 'a list that both have gone on with, at two depths',
    ours: `<ul>${task('a', 'Pack', undefined, `<ul>${task('a1', 'Map')}</ul>`)}${task('a2', 'Run')}</ul>`,
    theirs: `<ul>${task('b', 'Pack', done, `<ul>${task('b1', 'Map')}${task('b2', 'Tent')}</ul>`)}</ul>`,
    joined: `<ul>${task('a', 'Pack', done, `<ul>${task('a1', 'Map')}${task('b2', 'Tent')}</ul>`)}${task('a2', 'Run')}</ul>`,
  },
  {
    name: 'lines that were written on after another device had joined the pages',
    known: '<p>call Ada</p><p>see Bob</p><ul><li><p>milk</p></li></ul>',
    ours: '<p>Run</p><p>call Ada</p><p>see Bob</p><ul><li><p>no</p></li><li><p>milk</p></li></ul>',
    theirs: '<p>call Ada at noon</p><p>see uncle Bob</p><ul><li><p>noon</p></li><li><p>milk and tea</p></li></ul>',
    joined:
      '<p>Run</p><p>call Ada at noon</p><p>see uncle Bob</p>' +
      '<ul><li><p>no</p></li><li><p>noon</p></li><li><p>milk and tea</p></li></ul>',
  },
  {
    name: 'a task with two dates',
    ours: `<ul>${task('a', 'Call', 'completed="false" start="date:1"')}</ul>`,
    theirs: `<ul>${task('b', 'Call', 'completed="false" start="date:2"')}</ul>`,
    joined:
      `<ul>${task('a', 'Call', 'completed="false" start="date:1"')}` +
      `${task('b', 'Call', 'completed="false" start="date:2"')}</ul>`,
  },
  {
    name: 'lines whose words occur in others',
    ours: '<p>pay rent to Ben</p><p>lunch with Anna</p><ul><li><p>milk and tea</p></li></ul>',
    theirs: '<p>pay Ben</p><p>lunch with Ann</p><ul><li><p>milk</p></li></ul>',
    joined:
      '<p>pay rent to Ben</p><p>lunch with Anna</p><ul><li><p>milk and tea</p></li></ul>' +
      '<p>pay Ben</p><p>lunch with Ann</p><ul><li><p>milk</p></li></ul>',
  },
  {
    name: 'a template of half-filled lines',
    known: '<p>Mood:</p><p>Slept hours</p><p>Thanks to</p>',
    ours: '<p>Mood: good</p><p>Slept hours</p><p>Thanks to Ann</p>',
    theirs: '<p>Mood:</p><p>Slept 8 hours</p><p>Thanks to Ben</p>',
    joined: '<p>Mood: good</p><p>Slept 8 hours</p><p>Thanks to Ann</p><p>Thanks to Ben</p>',
  },
])('of two pages of a day one is made: $name', ({ ours, theirs, known = '', joined }) => {
  const how = { known: [known] }
  expect(joinDays(ours, theirs, how)).toBe(joined)
  // Joining the same page again must add nothing. Their dated "Call" is left out this time, as the
  // joined page already holds that item with the same id and HTML.
  expect(joinDays(joined, theirs, how)).toBe(joined)
})

// takeChanges merges only what is new if the page holds the former text, even with words added to
// it. Otherwise it joins the whole other page, which is how both "noon" and "night" come in below
// "Run".
test('what is changed after another device has joined the pages stands there once, too', () => {
  const former = day('b', { notes: '<p>noon</p>' })
  const joined = joinDays(day('a', { today: '<p>Run</p>' }), former)
  // The same page as in the former text, later on: its ids are still those of "b".
  const other = day('b', { water: done, notes: '<p>noon and night</p>' })
  // The task b1 is paired with a1 by its word "Water", so the tick lands on our task and no second
  // one appears.
  expect(takeChanges(joined, former, other)).toBe(
    day('a', { water: done, today: '<p>Run</p>', notes: '<p>noon and night</p>' }),
  )
  // Another device has not joined them yet.
  expect(takeChanges('<p>Run</p>', '<p>noon</p>', '<p>noon</p><p>night</p>')).toBe('<p>Run</p><p>noon</p><p>night</p>')
  // Somebody has written on in the joined page.
  expect(takeChanges('<p>Run</p><p>noon and sun</p>', '<p>noon</p>', '<p>noon</p><p>night</p>')).toBe(
    '<p>Run</p><p>noon and sun</p><p>night</p>',
  )
  // Another program has brought the lines to both files.
  expect(takeChanges('<p>Run</p><p>night</p><p>noon</p>', '<p>Run</p>', '<p>Run</p><p>noon</p><p>night</p>')).toBe(
    '<p>Run</p><p>night</p><p>noon</p>',
  )
})

// "milk" pairs by equal text, then "bread r" pairs with "bread rolls" as a word still being typed.
// With the ids a and b in the copy, joinContent keeps our tick and the longer text.
test('a list that was read once more from its file, in the middle of a word, stands in its page once', () => {
  const list = `<ul>${task('a', 'milk', done)}${task('b', 'bread rolls')}</ul>`
  const copy = `<ul>${task('c', 'milk')}${task('d', 'bread r')}</ul>`
  expect(joinContent(list, withTasksOf(list, copy))).toBe(list)
})
