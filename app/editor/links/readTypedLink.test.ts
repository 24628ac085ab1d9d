import { expect, test } from 'vitest'
import { newNameIn, readTypedLink } from './readTypedLink'

test.each([
  ['Plan', 'open'],
  ['Plan]', 'open'],
  ['Plan]]', 'Plan'],
  ['List [draft]]', 'open'],
  ['List [draft]]]', 'List [draft]'],
  [' ', 'text'],
  ['-f .env ]]', 'text'],
  ['1, 2],', 'text'],
  [':space:', 'text'],
  [']]', 'text'],
])('"[[%s" is: %s', (typed, expected) => {
  const link = readTypedLink(typed)
  expect(link.state === 'closed' ? link.name : link.state).toBe(expected)
})

test.each([
  ['Plan#Costs', 'Plan', '#Costs'],
  ['Plan|my plan', 'Plan', '|my plan'],
  ['Plan#Costs|money', 'Plan', '#Costs|money'],
  ['C# notes', 'C# notes', null],
  ['Bob #1', 'Bob #1', null],
])('"[[%s" makes the page "%s"', (typed, name, oc) => {
  expect(newNameIn(typed)).toEqual({ name, oc })
})
