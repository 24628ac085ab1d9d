/*
 * Runs the real apt-get against an empty package system in a temporary folder while a Perl process
 * holds its locks. The installation starts, must say that it waits, and may end only after the
 * locks are released. It needs root and apt-get and is skipped elsewhere.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { installFromDebian } from './installFromDebian.mjs'

const mayInstall = process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')

/** Locks the files as other installations do, until its input ends. */
const holdLocks = `
  use Fcntl;
  my @held = map { open(my $file, '>', $_) or die; $file } @ARGV;
  for (@held) { my $lock = pack('s s l! l! i', F_WRLCK, 0, 0, 0, 0); fcntl($_, F_SETLK, $lock) or die }
  $| = 1;
  print 'held';
  <STDIN>;`

test.skipIf(!mayInstall)('while the system installs something else, velnor waits and says so', async () => {
  // A system of its own, without any packages.
  const folder = await mkdtemp(join(tmpdir(), 'velnor-apt-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const config = join(folder, 'apt.conf')
  await mkdir(join(folder, 'lists/partial'), { recursive: true })
  await mkdir(join(folder, 'archives/partial'), { recursive: true })
  await writeFile(join(folder, 'status'), '')
  await writeFile(
    config,
    `Dir::State "${folder}"; Dir::State::status "${folder}/status"; Dir::Cache "${folder}"; Dir::Etc "${folder}";`,
  )
  // The installer passes its environment on to apt-get, which thereby uses the folder above
  // instead of the system's own.
  vi.stubEnv('APT_CONFIG', config)
  // The lock message is recognised by its English words, so this checks that LC_ALL=C prevails
  // over another language.
  vi.stubEnv('LANGUAGE', 'de')

  const other = spawn('perl', ['-e', holdLocks, join(folder, 'lists/lock'), join(folder, 'lock-frontend')])
  // Perl prints only once it has both locks; starting earlier could let apt-get get there first.
  await once(other.stdout, 'data')
  const [told, failed] = [vi.spyOn(console, 'log').mockReturnValue(), vi.spyOn(console, 'error').mockReturnValue()]
  const installing = installFromDebian('nothing', [])
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(expect.stringContaining('waiting')))
  // The end of its input lets Perl exit, which frees the locks for the next attempt.
  other.stdin.end()
  await installing
  // A failed installation is printed, not thrown, so awaiting it alone would not reveal one.
  expect(failed).not.toHaveBeenCalled()
})
