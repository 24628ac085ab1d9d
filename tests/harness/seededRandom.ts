import { afterEach } from 'vitest'

/**
 * Imported before anything else, it gives the same random numbers for the same `VELNOR_FAULTS_SEED`, to libraries too.
 * What the machine adds by its own pace stays chance.
 */
const seed = Number(process.env['VELNOR_FAULTS_SEED'] ?? Math.floor(Math.random() * 2 ** 31))
let state = seed

Math.random = () => {
  state = (state + 0x6d2b79f5) | 0
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
}

afterEach(({ task }) => {
  if (task.result?.state === 'fail') process.stderr.write(`VELNOR_FAULTS_SEED=${seed} plays this again\n`)
})
