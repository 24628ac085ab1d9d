import { expect, test } from 'vitest'
import { mergeContent, mergeFromClosest } from './mergeContent'

const task = (id: string, completed: boolean, text: string) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}">${text}</div></li>`

test.each([
  {
    name: 'joins changes of different paragraphs',
    base: '<p>one</p><p>two</p><p>three</p>',
    ours: '<p>one typed</p><p>two</p><p>three</p>',
    theirs: '<p>one</p><p>two</p><p>three</p><p>four</p>',
    merged: '<p>one typed</p><p>two</p><p>three</p><p>four</p>',
  },
  {
    name: 'joins changes of neighbouring items of one list',
    base: `<ul>${task('a', false, 'milk')}${task('b', false, 'bread')}</ul>`,
    ours: `<ul>${task('a', false, 'milk and eggs')}${task('b', false, 'bread')}</ul>`,
    theirs: `<ul>${task('a', false, 'milk')}${task('b', true, 'bread')}</ul>`,
    merged: `<ul>${task('a', false, 'milk and eggs')}${task('b', true, 'bread')}</ul>`,
  },
  {
    name: 'keeps the tick and the typed text of one task',
    base: `<ul>${task('a', false, 'milk')}</ul>`,
    ours: `<ul>${task('a', false, 'milk and eggs')}</ul>`,
    theirs: `<ul>${task('a', true, 'milk')}</ul>`,
    merged: `<ul>${task('a', true, 'milk and eggs')}</ul>`,
  },
  {
    name: 'keeps both texts where the same words changed',
    base: '<p>meet on Monday</p>',
    ours: '<p>meet on Tuesday</p>',
    theirs: '<p>meet on Friday</p>',
    merged: '<p>meet on Tuesday Friday</p>',
  },
  {
    name: 'takes what was typed on for the newer form of the same change',
    base: '<p></p>',
    ours: '<p>Hello world</p>',
    theirs: '<p>Hello</p>',
    merged: '<p>Hello world</p>',
  },
  {
    name: 'keeps a changed block that the other side deleted',
    base: '<p>one</p><p>two</p>',
    ours: '<p>one</p><p>two typed</p>',
    theirs: '<p>one</p>',
    merged: '<p>one</p><p>two typed</p>',
  },
])('$name', ({ base, ours, theirs, merged }) => {
  expect(mergeContent(base, ours, theirs)).toBe(merged)
})

test('a change that began from what we stored a moment ago is not joined as if it were another', () => {
  const versions = ['<p>a #draft</p>', '<p>a #draft</p><ul><li>call</li></ul>']
  const ours = '<p>a #final</p><ul><li>call on Monday</li></ul>'
  const theirs = '<p>a #draft</p><ul><li>call</li></ul><p>theirs</p>'
  expect(mergeFromClosest(versions, ours, theirs)).toBe(`${ours}<p>theirs</p>`)
})
