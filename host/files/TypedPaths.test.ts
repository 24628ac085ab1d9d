import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { TypedPaths } from './TypedPaths'

const folder = mkdtempSync(join(tmpdir(), 'velnor-typed-'))
writeFileSync(join(folder, 'there.md'), '')
afterAll(() => rmSync(folder, { recursive: true }))

test.each([
  { kind: 'new folder', refused: 'there.md/inside', taken: 'a/b' },
  { kind: 'folder', refused: 'missing', taken: '' },
  { kind: 'file', refused: '', taken: 'there.md' },
  { kind: 'new file', refused: 'there.md', taken: 'export.md' },
] as const)('a $kind is asked for until the path will do', async ({ kind, refused, taken }) => {
  const paths = new TypedPaths(() => {})
  const asked = paths.ask({ kind })
  expect(await paths.answer('notes')).toContain('whole path')
  expect(await paths.answer(join(folder, refused))).not.toBeNull()
  expect(await paths.answer(` ${join(folder, taken)} `)).toBeNull()
  expect(await asked).toBe(join(folder, taken))
})
