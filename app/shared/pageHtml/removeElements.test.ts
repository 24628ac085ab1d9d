import { expect, test } from 'vitest'
import { removeEventElement, removeTaskElement } from './removeElements'

const task = (id: string, nested = '') =>
  `<li><div data-type="taskItemContent" id="${id}" completed="false">text ${id}</div>${nested}</li>`

test.each([
  { name: 'with its item', content: `<ul>${task('a')}${task('b')}</ul>`, left: `<ul>${task('b')}</ul>` },
  { name: 'with its list, when it is alone', content: `<p>x</p><ul>${task('a')}</ul>`, left: '<p>x</p>' },
  { name: 'to an empty page', content: `<ul>${task('a')}</ul>`, left: '<p></p>' },
  {
    name: 'from above nested items, which stay',
    content: `<ul>${task('a', `<ul>${task('b', `<ul>${task('c')}</ul>`)}${task('d')}</ul>`)}${task('e')}</ul>`,
    left: `<ul>${task('b', `<ul>${task('c')}</ul>`)}${task('d')}${task('e')}</ul>`,
  },
  { name: 'only when it is there', content: `<ul>${task('b')}</ul>`, left: `<ul>${task('b')}</ul>` },
])('a task is taken out $name', ({ content, left }) => {
  expect(removeTaskElement(content, 'a')).toBe(left)
})

test('an event is taken out by its exact id', () => {
  const content = '<p>a <inline-event id="e.1"></inline-event>b<inline-event id="e11"></inline-event></p>'
  expect(removeEventElement(content, 'e.1')).toBe('<p>a b<inline-event id="e11"></inline-event></p>')
})
