import '../harness/seededRandom'
import { setTimeout as wait } from 'node:timers/promises'
import { isEqual, omit, pick, sample, sortBy, xor } from 'lodash-es'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { startBackend } from '../harness/startBackend'
import { Device, hastenRetries, patiently, vaultId } from './Device'
import { RandomPeople } from './RandomPeople'

/** `VELNOR_SYNC_FAULTS=500` for the long run. */
const faults = Number(process.env['VELNOR_SYNC_FAULTS'] ?? 20)
const shared = [
  'id',
  'title',
  'content',
  'projectId',
  'pinned',
  'dailyDoc',
  'name',
  'parentId',
  'entityId',
  'fileNumber',
]

async function readVault(device: Device) {
  const tables = await Promise.all(['documents', 'projects', 'images', 'versions'].map(table => device.list(table)))
  const set = (row: object) => Object.entries(pick(row, shared)).filter(([, value]) => value)
  return tables.map(rows => sortBy(rows, 'id').map(row => Object.fromEntries(set(row))))
}

/** The pages and images whose files are missing or say something else, and directories that are none of a folder's. */
async function listWrongFiles(device: Device, lostPictures: ReadonlySet<string>) {
  const files = device.files()
  const fileOf = (filepath: unknown) => files[String(filepath).slice(device.folder.length + 1)]
  const wordsOf = (text: unknown) => String(String(text).match(/word\d+x/g))
  const pages = (await device.list('documents')).filter(
    page => wordsOf(fileOf(page['filepath'])) !== wordsOf(page['content']),
  )
  // The image of a deleted page goes to the trash with its directory.
  const pageIds = new Set<unknown>((await device.list('documents')).map(({ id }) => id))
  const images = (await device.list('images')).filter(
    image =>
      pageIds.has(image['entityId']) && !lostPictures.has(image.id) && !fileOf(image['filepath'])?.startsWith(image.id),
  )
  const folders = (await device.list('projects')).map(({ filepath }) => filepath)
  return [
    ...[...pages, ...images].map(({ id, filepath }) => `${id} at ${String(filepath)}`),
    ...xor(folders, device.directories()).map(path => `directory ${String(path)}`),
  ]
}

/** The bytes of those that a page has, by id. */
async function readPictures(device: Device): Promise<Record<string, string | undefined>> {
  const files = device.files()
  const pageIds = new Set<unknown>((await device.list('documents')).map(({ id }) => id))
  const pictures = (await device.list('images')).filter(({ entityId }) => pageIds.has(entityId))
  return Object.fromEntries(
    pictures.map(({ id, filepath }) => [id, files[String(filepath).slice(device.folder.length + 1)]]),
  )
}

/** Those that a device has sent, and that no other one has fetched yet. */
async function listPicturesWithoutBytes(devices: Device[]): Promise<string[]> {
  const isHeld = new Map<string, boolean>()
  for (const device of devices) {
    const { ImageData } = device.window.controller
    const files = device.files()
    for (const { id, filepath } of await device.list('images')) {
      const isInFile = String(filepath).slice(device.folder.length + 1) in files
      const isHere = isInFile || (await ImageData.retrieveDecryptedImage(vaultId, { id })) !== null
      isHeld.set(id, isHere || isHeld.get(id) === true)
    }
  }
  return [...isHeld].flatMap(([id, isHere]) => (isHere ? [] : id))
}

beforeAll(hastenRetries)

test.each(['plain', 'encrypted'])(
  `three devices agree on a vault that is %s after ${faults} faults, and have lost no word`,
  async kind => {
    // The dying complain that their database is closed.
    for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
    const backend = await startBackend()
    const account = await backend.register()
    const devices: Device[] = []
    onTestFinished(async () => void (await Promise.all([backend, ...devices].map(part => part.remove()))))
    for (const hasFolder of [true, true, false]) {
      devices.push(await Device.join(backend, account, { hasFolder, watches: hasFolder }))
      if (kind === 'encrypted' && devices.length === 1) await devices[0]!.enableEncryption()
      await devices.at(-1)!.synced()
    }

    const people = new RandomPeople()
    const backups: (() => Promise<void>)[] = []
    const lostPictures = new Set<string>()
    /** Puts back any of the backups. Sometimes a device is dead meanwhile, and comes back when others have gone on. */
    const restoreSometimes = async (absent: Device) => {
      const putBack = Math.random() < 0.7 && sample(backups)
      if (!putBack) return void backups.push(await backend.backUp())
      await backend.kill()
      // A device lets go of what it has just sent.
      await wait(200)
      const onlyInCloud = await listPicturesWithoutBytes(devices)
      const isDead = Math.random() < 0.5
      if (isDead) await absent.kill()
      await putBack()
      people.hasCommonTexts = false
      for (const id of onlyInCloud) {
        const { status } = await account.http.request('GET', `/api/v1/${vaultId}/images/${id}`, { read: 'bytes' })
        if (status !== 200) lostPictures.add(id)
      }
      if (!isDead) return
      await people.act(sample(devices.filter(device => device !== absent))!)
      await wait(Math.random() * 1000)
      await absent.start()
    }
    const mishaps: ((device: Device) => unknown)[] = [
      ({ line }) => line.cut(),
      device => device.kill().then(() => device.start()),
      device => device.kill().then(() => device.start()),
      ...[401, 429, 500, 503].map(status => ({ line }: Device) => {
        let left = 1 + Math.random() * 4
        const afterwards = status >= 500 && Math.random() < 0.5
        line.fault = () => (Math.random() < 0.5 && left-- > 0 ? { status, afterwards } : undefined)
      }),
      () => Math.random() < 0.5 && backend.kill().then(() => backend.start()),
      // However long a vault lives, backups of its backend are put back a few times.
      device => Math.random() * faults < 50 && restoreSometimes(device),
    ]
    for (let fault = 0; fault < faults; fault++) {
      for (let steps = 2 + Math.random() * 8; steps > 0; steps--) {
        await people.act(sample(devices)!)
        await wait(Math.random() * 80)
      }
      for (const { line } of devices) if (Math.random() < 0.4) line.mend()
      const device = sample(devices)!
      // Whether this one is saved, nobody will know.
      void people.act(device)
      await wait(Math.random() * 10)
      await sample(mishaps)!(device)
    }

    for (const { line } of devices) {
      line.fault = () => undefined
      line.mend()
    }
    const [first, ...others] = devices as [Device, ...Device[]]
    const expectAgreement = async () => {
      for (const device of devices) expect(await device.isSynced()).toBe(true)
      for (const other of others) expect(await readVault(other)).toEqual(await readVault(first))
      expect(await people.listStrays(first)).toEqual([])
      const [one, two] = devices.slice(0, 2) as [Device, Device]
      for (const device of [one, two]) expect(await listWrongFiles(device, lostPictures)).toEqual([])
      const unknown = [...people.halfPainted, ...lostPictures]
      const known = await Promise.all([one, two].map(async device => omit(await readPictures(device), unknown)))
      expect(known[1]).toEqual(known[0])
    }
    // After many faults there is much to make up for.
    await vi.waitFor(expectAgreement, { timeout: 2 * patiently.timeout + faults * 300, interval: 500 })
    expect(await people.listWrong(first)).toEqual([])

    const countWrites = () => devices.map(({ line }) => line.writes.length)
    // What a device wrote over a file before that was compared with its page is read again, about a second later.
    let written: number[] = []
    const isAtRest = async () => {
      written = countWrites()
      await wait(3000)
      return isEqual(countWrites(), written)
    }
    await vi.waitUntil(isAtRest, patiently)
    for (const device of devices) await device.kill().then(() => device.start())
    await vi.waitFor(expectAgreement, patiently)
    await wait(1000)
    expect(devices.flatMap(({ line }, index) => line.writes.slice(written[index]))).toEqual([])
  },
  120_000 + faults * 3000,
)
