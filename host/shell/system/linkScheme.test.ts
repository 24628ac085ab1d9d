import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { registerLinkScheme } from './linkScheme'

const folder = mkdtempSync(join(tmpdir(), 'links-'))
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test('links reach an application in a folder with a blank, also where the entry is split at every blank', async () => {
  const script = join(folder, `Ann's programs`, 'start.mjs')
  mkdirSync(join(folder, `Ann's programs`))
  writeFileSync(script, 'console.log(process.argv.at(-1))')
  writeFileSync(join(folder, 'xdg-mime'), '#!/bin/sh\n', { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env['PATH']}`)
  vi.stubEnv('XDG_DATA_HOME', folder)

  await registerLinkScheme({ isLinux: true, isMac: false, isWindows: false }, 'velnor', [process.execPath, script])
  const entry = readFileSync(join(folder, 'applications/velnor-link.desktop'), 'utf8')
  const [program = '', ...rest] = /^Exec=(.*)$/m.exec(entry)![1]!.split(' ')
  const call = rest.map(part => (part === '%u' ? 'velnor://abc' : part))
  expect(execFileSync(program, call, { encoding: 'utf8' }).trim()).toBe('velnor://abc')
})
