// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { TypedName } from './TypedName'

const rows = ['Garden', 'Garden plan', 'Rome', 'Winter', 'Work']

test.each([
  { name: 'a letter leads to the next row that begins with it', keys: 'w', found: 'Winter' },
  { name: 'the same letter again leads on', keys: 'ww', found: 'Work' },
  { name: 'a whole name leads to its row', keys: 'work', found: 'Work' },
  { name: 'a blank belongs to the name', keys: 'garden plan', found: 'Garden plan' },
  { name: 'a later letter begins anew', keys: 'wo', pause: 1000, found: undefined },
])('$name', ({ keys, pause = 100, found }) => {
  const typed = new TypedName()
  let current = -1
  let row: string | undefined
  for (const [index, key] of [...keys].entries()) {
    expect(typed.take({ key, timeStamp: index * pause } as KeyboardEvent)).toBe(true)
    row = typed.find(rows, current, name => name)
    if (row) current = rows.indexOf(row)
  }
  expect(row).toBe(found)
})

test('a blank that follows no letter presses the row', () => {
  expect(new TypedName().take({ key: ' ', timeStamp: 5000 } as KeyboardEvent)).toBe(false)
})

test('another key ends the name, but for the one that makes a capital', () => {
  const typed = new TypedName()
  const take = (key: string) => typed.take({ key, timeStamp: 5000 } as KeyboardEvent)
  for (const key of ['g', 'Shift', 'A']) take(key)
  expect(typed.find(rows, -1, name => name)).toBe('Garden')
  for (const key of ['Enter', 'r']) take(key)
  expect(typed.find(rows, -1, name => name)).toBe('Rome')
})
