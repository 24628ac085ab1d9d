/*
 * Feeds pairs of small pages to joinContent and compares the whole HTML that comes back. No
 * earlier text is passed in, so the two sides alone decide: what either has stays, and the words,
 * tasks and rows they share stand there once. A table whose columns differ is kept from both sides
 * instead.
 */
import { expect, test } from 'vitest'
import { joinContent } from './joinContent'

/**
 * The case picks the ids: "a" on both sides gives one item that keeps the tick, while "b" and "c"
 * stay two items.
 */
const task = (id: string, completed: boolean, text: string) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}">${text}</div></li>`

/**
 * Rows are given as ready-made cells, so a case can change the columns or leave a cell blank for
 * joinCells to fill from the other side.
 */
const table = (...rows: string[]) => `<table><tbody>${rows.map(row => `<tr>${row}</tr>`).join('')}</tbody></table>`

// In the split line both sides flatten to one, two, three, so holdsBlocks keeps ours whole. In the
// moved line neither side holds the other, and joinBlocks drops from their insertions each block
// that our side already has.
test.each([
  {
    name: 'what only one side has stays at its place',
    ours: '<p>one</p><p>our</p><p>two</p>',
    theirs: '<p>one</p><p>two</p><p>their</p>',
    joined: '<p>one</p><p>our</p><p>two</p><p>their</p>',
  },
  {
    name: 'a line that both have written on stands there once',
    ours: '<p>Call Ada today</p>',
    theirs: '<p>Call Ada at noon</p>',
    joined: '<p>Call Ada today at noon</p>',
  },
  {
    name: 'a word that one side was still writing stands there once',
    ours: '<p>on</p><p>three fo here</p>',
    theirs: '<p>one two</p><p>three four</p>',
    joined: '<p>one two</p><p>three four here</p>',
  },
  {
    name: 'a word by itself that one side was still writing stands there once',
    ours: '<p>woods</p>',
    theirs: '<p>wood</p><p>one</p>',
    joined: '<p>woods</p><p>one</p>',
  },
  {
    name: 'a word stands there once when both have written around it',
    ours: '<p>one two three four</p>',
    theirs: '<p>one two five three</p>',
    joined: '<p>one two five three four</p>',
  },
  {
    name: 'a line that one side has split stands there once',
    ours: '<p>one two three</p>',
    theirs: '<p>one</p><p>two three</p>',
    joined: '<p>one two three</p>',
  },
  {
    name: 'a line that one side has moved stands there once',
    ours: '<p>one</p><p>two</p><p>three</p><p>our</p>',
    theirs: '<p>three</p><p>one</p><p>two</p><p>their</p>',
    joined: '<p>one</p><p>two</p><p>three</p><p>our</p><p>their</p>',
  },
  {
    name: 'a tick and a picture stay',
    ours: `<ul>${task('a', false, 'milk')}${task('b', false, 'tea')}</ul><p>x</p>`,
    theirs: `<ul>${task('a', true, 'milk')}${task('c', false, 'jam')}</ul><p>x</p><p><img src="a.png"></p>`,
    joined: `<ul>${task('a', true, 'milk')}${task('b', false, 'tea')}${task('c', false, 'jam')}</ul><p>x</p><p><img src="a.png"></p>`,
  },
  {
    name: 'rows and values of a table stay',
    ours: table('<td>a</td><td>b</td>', '<td>1</td><td><p></p></td>', '<td>5</td><td>6</td>'),
    theirs: table('<td>a</td><td>b</td>', '<td>1</td><td>2</td>'),
    joined: table('<td>a</td><td>b</td>', '<td>1</td><td>2</td>', '<td>5</td><td>6</td>'),
  },
  {
    name: 'a table that has another column on one side stands there twice',
    ours: table('<td>a</td><td>new</td>', '<td>1</td><td>5</td>'),
    theirs: table('<td>a</td>', '<td>1</td>', '<td>2</td>'),
    joined: table('<td>a</td><td>new</td>', '<td>1</td><td>5</td>') + table('<td>a</td>', '<td>1</td>', '<td>2</td>'),
  },
])('$name', ({ ours, theirs, joined }) => {
  // Swapping the arguments would change results: the split line would then stay split.
  expect(joinContent(ours, theirs)).toBe(joined)
})
