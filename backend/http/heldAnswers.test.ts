import type { FastifyReply, FastifyRequest } from 'fastify'
import { expect, test } from 'vitest'
import { awaitRoom, hold } from './heldAnswers'

const size = 120 * 1024 * 1024

test('readers who take nothing fill the memory only so far, and hold up nobody else', () => {
  const [release] = [hold('ann', size), hold('ann', size)]
  expect(() => hold('ann', size)).toThrow('too many')
  hold('bo', size)
  const releaseStranger = hold('', size)
  expect(() => hold('', size)).toThrow('too many')
  releaseStranger()
  release()
  hold('ann', size)
})

test('pictures for strangers wait until others have taken theirs', async () => {
  const release = hold('', size + 8 * 1024 * 1024)
  let hasRoom = false
  const waiting = awaitRoom({} as FastifyRequest, { raw: {} } as FastifyReply).then(() => (hasRoom = true))
  await new Promise(resolve => setTimeout(resolve, 150))
  expect(hasRoom).toBe(false)
  release()
  await waiting
})
