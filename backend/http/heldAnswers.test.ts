import { expect, test } from 'vitest'
import { hold } from './heldAnswers'

test('readers who take nothing fill the memory only so far', () => {
  const size = 200 * 1024 * 1024
  const releases = [hold(size), hold(size)]
  expect(() => hold(size)).toThrow('too many')
  hold(1000)
  releases[0]!()
  hold(size)
})
