import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeDroppedFiles } from './droppedFiles'

test('dropped files keep their folders and never leave the one they are put into', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-test-'))
  const data = new TextEncoder().encode('# Plan')
  const files = ['Plan.md', 'Trips/2024/Lisbon.md', '../../outside.md'].map(path => ({ path, data }))

  const paths = await writeDroppedFiles(folder, files)

  expect(paths).toEqual(['Plan.md', 'Trips', 'outside.md'].map(name => join(folder, name)))
  expect(await readdir(folder, { recursive: true })).toEqual(
    expect.arrayContaining(['Plan.md', join('Trips', '2024', 'Lisbon.md'), 'outside.md']),
  )
  await rm(folder, { recursive: true })
})
