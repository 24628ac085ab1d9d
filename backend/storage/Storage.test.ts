import { mkdtemp, readdir, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, onTestFinished, test } from 'vitest'
import { DataFolderError } from './DataFolderError'
import { Storage } from './Storage'

async function dataFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-storage-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  return folder
}

test('one backend at a time has the folder', async () => {
  const folder = await dataFolder()
  const first = new Storage(folder)
  expect(() => new Storage(folder)).toThrow(DataFolderError)
  first.close()
  new Storage(folder).close()
})

test.each([
  ['emptied', (file: string) => truncate(file, 0), 'is gone'],
  ['cut short', (file: string) => truncate(file, 5000), 'is damaged'],
  ['written over', (file: string) => writeFile(file, 'x'.repeat(100_000)), 'is damaged'],
  ['written by a newer version', (file: string) => new Database(file).exec('PRAGMA user_version = 999'), 'A newer'],
])('a database that was %s is told of, and not taken for a new one', async (_name, damage, reason) => {
  const folder = await dataFolder()
  const file = join(folder, 'velnor.sqlite')
  new Database(file).exec('CREATE TABLE a (b); INSERT INTO a VALUES (zeroblob(50000))')
  await writeFile(join(folder, 'secret'), 'x')
  await damage(file)
  expect(() => new Storage(folder)).toThrow(reason)
})

test('only the owner can read the folder and what is in it, also where they were there before', async () => {
  const folder = await dataFolder()
  await writeFile(join(folder, 'velnor.sqlite'), '', { mode: 0o644 })
  const storage = new Storage(folder)
  onTestFinished(() => storage.close())
  const paths = [folder, ...(await readdir(folder)).map(name => join(folder, name))]
  const open = await Promise.all(paths.map(async path => ((await stat(path)).mode & 0o077 ? path : [])))
  expect(open.flat().filter(path => !path.includes('lock'))).toEqual([])
})
