import { mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeDroppedFiles } from './droppedFiles'

test('dropped files keep their names, dates and folders, and never leave the one they are put into', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-test-'))
  const data = new TextEncoder().encode('# Plan')
  const files = ['Plan: A.md', 'Trips/2024/Lisbon.md', '../../outside.md'].map(path => ({
    path,
    data,
    modifiedAt: 86_400_000,
  }))

  const paths = await writeDroppedFiles(folder, files)

  expect(paths).toEqual(['Plan: A.md', 'Trips', 'outside.md'].map(name => join(folder, name)))
  expect(await readdir(folder, { recursive: true })).toEqual(
    expect.arrayContaining(['Plan: A.md', join('Trips', '2024', 'Lisbon.md'), 'outside.md']),
  )
  expect((await stat(join(folder, 'Plan: A.md'))).mtimeMs).toBe(86_400_000)
  await rm(folder, { recursive: true })
})
