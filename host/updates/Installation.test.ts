import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Installation } from './Installation'

test('of several starts of one release each may update it, and the latest version stays', async () => {
  const home = mkdtempSync(join(tmpdir(), 'velnor-installation-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  const pack = (version: string) => {
    mkdirSync(join(home, 'velnor/versions', version), { recursive: true })
    writeFileSync(join(home, 'velnor/versions', version, 'release.json'), '{}')
    execFileSync('tar', ['-czf', 'packed.tgz', 'velnor'], { cwd: home })
    rmSync(join(home, 'velnor'), { recursive: true })
    return readFileSync(join(home, 'packed.tgz'))
  }
  mkdirSync(join(home, 'versions/1.9.0'), { recursive: true })
  writeFileSync(join(home, 'current'), '1.9.0\n')
  const [first, second] = [1, 2].map(() => new Installation({ home, version: '1.9.0' }))

  const [next, latest] = [pack('1.10.0'), pack('1.11.0')]
  await first!.unpack('1.10.0', next)
  const { ino } = statSync(join(home, 'versions/1.10.0'))
  await second!.unpack('1.10.0', next)
  // Another start may be running in it by now.
  expect(statSync(join(home, 'versions/1.10.0')).ino).toBe(ino)

  await second!.unpack('1.11.0', latest)
  await second!.switchTo('1.11.0')
  await first!.switchTo('1.10.0')
  expect(readFileSync(join(home, 'current'), 'utf8')).toBe('1.11.0')
  expect(readdirSync(join(home, 'versions')).sort()).toEqual(['1.11.0', '1.9.0'])
})
