/*
 * Checks what becomes of a page when a copy of it comes back through joinReturned. The copy is the
 * text, and the history holds the present page, a list of former texts and, in some cases, the
 * text written last. Lines that are merely absent from an old copy stay in the page, and lines
 * that a former text already had are not brought back. What is new in the copy comes in, and each
 * case is run twice to show that the result settles.
 */
import { expect, test } from 'vitest'
import { joinReturned } from './joinReturned'

const page = (...lines: string[]) => lines.map(line => `<p>${line}</p>`).join('')
/**
 * The words serve as the id too, so two calls with the same words give the same task, ticked or
 * not.
 */
const task = (text: string, done = false) =>
  `<ul><li><div data-type="taskItemContent" id="${text}" completed="${done}">${text}</div></li></ul>`

// With "Hours: 8" written last, the copy's "Hours: 9" replaces it and "Paid" stays. A written text
// does not turn each absent line into a removal: the copy with only "Sow" and "Ask Ben" adds "Ask
// Ben" and leaves "Water" and "Harvest" in place.
test.each([
  {
    name: 'an old copy takes nothing away, and brings nothing back',
    ...{ text: page('Sow', 'Buy pots'), present: page('Sow', 'Water', 'Harvest'), former: [page('Buy pots')] },
    joined: page('Sow', 'Water', 'Harvest'),
  },
  {
    name: 'so does one that was made in the middle of a word',
    ...{ text: page('Sow', 'Then wat'), present: page('Sow the beans', 'Then water them', 'Harvest'), former: [] },
    joined: page('Sow the beans', 'Then water them', 'Harvest'),
  },
  {
    name: 'what somebody has written into the copy comes in, at its place',
    ...{ text: page('Sow', 'Ask Ann', 'Water'), present: page('Sow', 'Water', 'Ask Anna'), former: [page('Sow')] },
    joined: page('Sow', 'Ask Ann', 'Water', 'Ask Anna'),
  },
  {
    name: 'a line stays by itself although its words stand in another one',
    ...{ text: page('Sow', 'pay Ben'), present: page('Sow', 'pay rent to Ben'), former: [] },
    joined: page('Sow', 'pay rent to Ben', 'pay Ben'),
  },
  {
    name: 'both changes are joined where the text from which they began is known',
    ...{ text: page('Hours: 9'), present: page('Hours: 8', 'Paid'), former: [page('Hours: 8')] },
    ...{ written: page('Hours: 8'), joined: page('Hours: 9', 'Paid') },
  },
  {
    name: 'an old text that another program has changed is no change of the one written last',
    ...{ text: page('Sow', 'Ask Ben'), present: page('Sow', 'Water', 'Harvest'), former: [] },
    ...{ written: page('Sow', 'Water', 'Harvest'), joined: page('Sow', 'Water', 'Harvest', 'Ask Ben') },
  },
  {
    name: 'nor is one whose lines are longer by now',
    ...{ text: page('Ask Ben for six pots', 'Rest'), present: page('Ask Ben on Monday', 'Rest') },
    ...{ former: [page('Ask Ben', 'Rest')], written: page('Ask Ben on Monday', 'Rest') },
    joined: page('Ask Ben on Monday for six pots', 'Rest'),
  },
  {
    name: 'both changes of a line are joined where an earlier text has it',
    ...{ text: page('Sow beans, peas and rice'), present: page('Sow all beans, peas') },
    ...{ former: [page('Sow beans, peas')], joined: page('Sow all beans, peas and rice') },
  },
  {
    name: 'a line in which somebody has gone on stands there once',
    ...{ text: page('Ask Ann for pots', 'Water'), present: page('Ask Ann', 'Water', 'Rest'), former: [] },
    joined: page('Ask Ann for pots', 'Water', 'Rest'),
  },
  {
    name: 'so does one that somebody has changed in its middle',
    ...{ text: page('Ask Ann for six pots', 'Water'), present: page('Ask Ann for pots', 'Rest'), former: [] },
    joined: page('Ask Ann for six pots', 'Rest', 'Water'),
  },
  {
    name: 'a line that is shorter by now stays, whatever else is in the copy',
    ...{ text: page('Sow the beans', 'Ask Ben', 'Rest'), present: page('Sow', 'Rest') },
    ...{ former: [page('Sow the beans', 'Rest')], joined: page('Sow', 'Ask Ben', 'Rest') },
  },
  { name: 'a tick comes in', text: task('Sow', true), present: task('Sow'), former: [], joined: task('Sow', true) },
  { name: 'and stays', text: task('Sow'), present: task('Sow', true), former: [], joined: task('Sow', true) },
])('$name', ({ text, joined, ...history }) => {
  const result = joinReturned(text, history)
  expect(result).toBe(joined)
  // The result takes the place of the present page while the former and written texts stay as they
  // were. The same copy coming back once more must not double a line such as "Ask Ann".
  expect(joinReturned(text, { ...history, present: result })).toBe(joined)
})

test('a new task at the place of another one is a task of its own', () => {
  // Only the id is replaced, so this task says "Eggs" under the id that the present page uses for
  // "Butter".
  const eggs = task('Eggs').replace('id="Eggs"', 'id="Butter"')
  const result = joinReturned(eggs, { present: task('Butter'), former: [] })
  // The new id is not known beforehand, hence a pattern. "Butter" keeps its id and comes first,
  // and "Eggs" must follow with an id that is not empty and does not begin with "Butter".
  expect(result).toMatch(/id="Butter" completed="false">Butter<.* id="(?!Butter)[^"]+" completed="false">Eggs</)
})
