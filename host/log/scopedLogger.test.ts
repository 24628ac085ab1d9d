import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { openLogFile, scopedLogger } from './scopedLogger'

afterEach(() => void vi.useRealTimers())

test('a failure that repeats itself is written once an hour, without the name of the page', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-test-'))
  const file = join(folder, 'host.log')
  vi.useFakeTimers({ now: 0, toFake: ['Date'] })
  openLogFile(file, false)
  const log = scopedLogger('FileWriterBase')
  const page = join(folder, 'missing/My secret.md')
  const refused = await readFile(page).catch((error: unknown) => error)

  for (let minute = 0; minute < 120; minute++) {
    vi.setSystemTime(minute * 60_000)
    log.error('error writing entity', refused)
  }
  log.error('trash', refused)

  const text = await readFile(file, 'utf8')
  const records = text.trim().split('\n')
  expect(records.map(line => (JSON.parse(line) as { operation: string }).operation)).toEqual([
    'error writing entity',
    'error writing entity',
    'trash',
  ])
  expect(text).not.toContain('secret')
  await rm(folder, { recursive: true })
})
