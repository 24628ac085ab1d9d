import { expect, test } from 'vitest'
import { createFileId } from '@/shared/vaultFolder'
import { beganAsOne, isTwin } from './sameRecord'

const time = '2026-03-01T09:00:00.123Z'

/** Each device gives its own ids to the tasks of a file. */
function read(title: string, task: string) {
  const tasks = [task, ''].map(
    text => `<li><div data-type="taskItemContent" id="${createFileId()}" completed="false">${text}</div></li>`,
  )
  const content = `<ul>${tasks.join('')}</ul><p></p>`
  return { id: createFileId(), title, content, createdAt: time, updatedAt: time }
}

test('a list of tasks that two devices have read from one file is one page', () => {
  expect(isTwin(read('May', 'sow'), read('May', 'sow'))).toBe(true)
  expect(beganAsOne(read('May', 'sow'), read('Spring', 'sow'), Date.parse(time))).toBe(true)
})

test('two files that were written at one moment are two pages, although both have an empty line', () => {
  expect(beganAsOne(read('May', 'sow'), read('June', 'reap'), Date.parse(time))).toBe(false)
})

test.each([
  { name: 'with the text and time of one file are one', text: '<p>Sow</p>', time, areOne: true },
  { name: 'of another time stay two, as from a template', text: '<p>Sow</p>', time: '2026-03-01T09:01', areOne: false },
  { name: 'without words stay two', text: '<p></p>', time, areOne: false },
])('two pages that were made in velnor $name', ({ text, time: updatedAt, areOne }) => {
  const make = (updatedAt: string) => ({ id: crypto.randomUUID(), content: text, createdAt: time, updatedAt })
  expect(isTwin(make(time), make(updatedAt))).toBe(areOne)
})
