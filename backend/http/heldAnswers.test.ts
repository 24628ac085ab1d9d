import { expect, test } from 'vitest'
import { hold } from './heldAnswers'

const size = 120 * 1024 * 1024

test('readers who take nothing fill the memory only so far, and hold up nobody else', () => {
  const [release] = [hold('ann', size), hold('ann', size)]
  expect(() => hold('ann', size)).toThrow('too many')
  hold('bo', size)
  hold('', size)
  expect(() => hold('', size)).toThrow('too many')
  release()
  hold('ann', size)
})
