/*
 * Checks initialsOf; "A 1" has one word, so its first two characters are tried, and the space
 * rules them out.
 */
import { expect, test } from 'vitest'
import { initialsOf } from './userBadge'

test.each([
  [{ name: 'Alpha (on leave) Beta' }, 'AB'],
  [{ name: 'gamma' }, 'GA'],
  [{ email: 'alpha.beta@example.org' }, 'AB'],
  [{ name: 'Анна Бах' }, ''],
  [{ name: 'A 1' }, ''],
])('%j has the initials "%s"', (user, initials) => {
  expect(initialsOf(user)).toBe(initials)
})
