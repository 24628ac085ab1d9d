import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { isTemporary } from './isTemporary'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velnor-temporary-'))
  await mkdir(join(folder, 'real'))
  await writeFile(join(folder, 'real/copied.png'), '')
  await writeFile(join(folder, 'private.png'), '')
  await symlink('../private.png', join(folder, 'real/link.png'))
  await symlink('..', join(folder, 'real/up'))
  await symlink('real', join(folder, 'tmp'))
  vi.stubEnv('TMPDIR', join(folder, 'tmp'))
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

test.each([
  ['tmp/copied.png', true],
  ['real/copied.png', true],
  ['private.png', false],
  ['tmp/../private.png', false],
  ['tmp/link.png', false],
  ['tmp/up/private.png', false],
])('%s: %s', async (path, expected) => {
  expect(await isTemporary(`${folder}/${path}`)).toBe(expected)
})
