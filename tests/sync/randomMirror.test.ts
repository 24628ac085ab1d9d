import '../harness/seededRandom'
import { setTimeout as wait } from 'node:timers/promises'
import { pick, pickBy, sample, sortBy } from 'lodash-es'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Device } from './Device'
import { FolderMirror } from './FolderMirror'
import { joinWithFolders } from './joinWithFolders'
import { MirroredPeople } from './MirroredPeople'

const changes = 15

const shared = ['id', 'title', 'content', 'projectId', 'dailyDoc', 'name', 'parentId', 'entityId']

async function readVault(device: Device) {
  const tables = await Promise.all(['documents', 'projects', 'images'].map(table => device.list(table)))
  return tables.map(rows => sortBy(rows, 'id').map(row => pickBy(pick(row, shared))))
}

test.each(['plain', 'encrypted'])(
  `two devices come to rest with every page once after ${changes} changes in a %s vault whose folders another program mirrors`,
  async kind => {
    const devices = await joinWithFolders(kind)
    const [laptop, desktop] = devices

    const mirror = new FolderMirror(laptop.folder, desktop.folder)
    let isMirrored = true
    const mirroring = (async () => {
      while (isMirrored) {
        await wait(Math.random() * (Math.random() < 0.2 ? 5000 : 1000))
        mirror.look()
      }
    })()
    onTestFinished(() => {
      isMirrored = false
      return mirroring
    })

    const people = new MirroredPeople()
    const mishaps: [share: number, mishap: (device: Device) => unknown][] = [
      [0.06, ({ line }) => line.cut()],
      [0.1, () => devices.forEach(({ line }) => line.mend())],
      [0.03, device => device.kill().then(() => device.start())],
    ]
    for (let change = 0; change < changes; change++) {
      await people.act(sample(devices))
      await wait(Math.random() * (Math.random() < 0.1 ? 3000 : 300))
      let chance = Math.random()
      await mishaps.find(([share]) => (chance -= share) < 0)?.[1](sample(devices))
    }

    for (const { line } of devices) line.mend()
    const expectAgreement = async () => {
      for (const device of devices) expect(await device.isSynced()).toBe(true)
      expect(desktop.files()).toEqual(laptop.files())
      expect(await readVault(desktop)).toEqual(await readVault(laptop))
      for (const device of devices) {
        const paths = (await device.list('documents')).map(({ filepath }) => filepath)
        const files = Object.keys(device.files()).filter(path => path.endsWith('.md'))
        expect(paths.sort()).toEqual(files.map(path => `${device.folder}/${path}`).sort())
      }
      expect(await people.listWrong(laptop, mirror.replaced)).toEqual([])
      expect(await people.listWrongPictures(laptop)).toEqual([])
    }
    // What has gone in a folder is told only after a while.
    const expectRest = async () => {
      await expectAgreement()
      const atRest = laptop.files()
      await wait(5000)
      await expectAgreement()
      expect(laptop.files()).toEqual(atRest)
    }
    await vi.waitFor(expectRest, { timeout: 120_000, interval: 500 })
  },
  180_000 + changes * 3000,
)
