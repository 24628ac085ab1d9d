import { expect, test } from 'vitest'
import { inLanes } from './Lanes'

test('after a failure nothing more is begun, and it is told when the work under way is over', async () => {
  const done: number[] = []
  const work = async (item: number) => {
    await new Promise(resolve => setTimeout(resolve, item * 10))
    if (item === 1) throw new Error('The disk is full')
    done.push(item)
  }
  await expect(inLanes([1, 3, 0, 0], 2, work)).rejects.toThrow('The disk is full')
  expect(done).toEqual([3])
})
