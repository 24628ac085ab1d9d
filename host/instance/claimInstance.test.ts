import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { claimInstance, type Instance } from './claimInstance'

let profile: string
const claimed: Instance[] = []

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'instance-'))
})
afterEach(() => {
  for (const instance of claimed.splice(0)) instance.release()
  rmSync(profile, { recursive: true, force: true })
})

test('the second start hands its links to the first, which may take its time', async () => {
  const heard: string[][] = []
  const first = await claimInstance(profile, { links: [] }, async ({ links }) => {
    await new Promise(resolve => setTimeout(resolve, 20))
    heard.push(links)
    return true
  })
  claimed.push(first!)

  expect(await claimInstance(profile, { links: ['velnor://abc'] }, () => Promise.resolve(true))).toBeNull()
  expect(heard).toEqual([['velnor://abc']])
})

test('of many starts after a crash exactly one goes on', async () => {
  const listenAndDie = `require('net').createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`
  await once(spawn(process.execPath, ['-e', listenAndDie, join(profile, 'instance.socket')]), 'exit')

  let told = 0
  const onSecondStart = () => Promise.resolve(++told > 0)
  const starts = Array.from({ length: 8 }, () => claimInstance(profile, { links: [] }, onSecondStart))
  const winners = (await Promise.all(starts)).filter(instance => instance !== null)
  claimed.push(...winners)
  expect(winners).toHaveLength(1)
  expect(told).toBe(7)
})

test('a start while the first one is ending waits, and goes on in its place', async () => {
  const first = await claimInstance(profile, { links: [] }, async () => {
    await new Promise(resolve => setTimeout(resolve, 30))
    first!.release()
    return false
  })
  const second = await claimInstance(profile, { links: [] }, () => Promise.resolve(true))
  claimed.push(second!)
  expect(second).not.toBeNull()
})

test('a first one that fails to show its window is still the only one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const first = await claimInstance(profile, { links: [] }, () => Promise.reject(new Error('No window')))
  claimed.push(first!)
  expect(await claimInstance(profile, { links: [] }, () => Promise.resolve(true))).toBeNull()
})
