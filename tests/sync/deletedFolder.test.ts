import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { joinWithFolders } from './joinWithFolders'

test('a folder that another program deletes is gone from both devices, and is the same when it comes back', async context => {
  const devices = await joinWithFolders('plain', context)
  const [laptop] = devices
  const readAll = () =>
    Promise.all(
      devices.map(async device => {
        const records = [...(await device.list('projects')), ...(await device.list('documents'))]
        return [Object.keys(device.files()).sort(), records.map(({ id }) => id).sort()]
      }),
    )
  /** How many pages and folders there are, and stay. */
  const untilAlike = async (files: number, records: number) => {
    const areAlike = async () => {
      const [one, other] = await readAll()
      expect(other).toEqual(one)
      expect(one!.map(({ length }) => length)).toEqual([files, records])
    }
    await vi.waitFor(areAlike, { timeout: 30_000, interval: 200 })
    await wait(3000)
    await areAlike()
  }

  const garden = join(laptop.folder, 'Garden')
  const bring = () => {
    mkdirSync(join(garden, 'Beds'), { recursive: true })
    for (const name of ['Soil', 'Beds/Peas', 'Beds/Beans']) writeFileSync(join(garden, `${name}.md`), name)
  }
  bring()
  await untilAlike(3, 5)
  const before = await readAll()
  rmSync(garden, { recursive: true })
  await untilAlike(0, 0)
  bring()
  await untilAlike(3, 5)
  expect(await readAll()).toEqual(before)
}, 120_000)
