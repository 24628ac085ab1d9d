import { setTimeout as wait } from 'node:timers/promises'

const STEP = 20
const SLOW_STEP = 40
const STEPS = 25
const PATIENCE = 30_000

/** Waits until the timers of this process were punctual for half a second. False if the machine is too busy. */
export async function reactsAtOnce(): Promise<boolean> {
  const end = Date.now() + PATIENCE
  for (let steps = 0; steps < STEPS;) {
    if (Date.now() > end) return false
    const before = performance.now()
    await wait(STEP)
    steps = performance.now() - before < SLOW_STEP ? steps + 1 : 0
  }
  return true
}
