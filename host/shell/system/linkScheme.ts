import { chmod, mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { PlatformFlags } from '../../Host'
import { runProgram } from './runProgram'

/** Makes the system start this command for links of the scheme, with the link as its last argument. */
export async function registerLinkScheme(
  { isMac, isWindows }: PlatformFlags,
  scheme: string,
  command: string[],
): Promise<void> {
  if (isWindows) return registerOnWindows(scheme, command)
  // On a Mac only an application's own bundle can declare its schemes.
  if (!isMac) return registerOnLinux(scheme, command)
}

async function registerOnLinux(scheme: string, command: string[]): Promise<void> {
  const folder = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'applications')
  await mkdir(folder, { recursive: true })
  const file = `${scheme}-link.desktop`
  const parts = command.every(isPlain) ? command : [await writeLauncher(join(folder, `${scheme}-link.sh`), command)]
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${scheme}`,
    `Exec=${parts.map(quoteForDesktopEntry).join(' ')} %u`,
    `MimeType=x-scheme-handler/${scheme};`,
    'NoDisplay=true',
  ]
  await writeFile(join(folder, file), `${entry.join('\n')}\n`)
  await runProgram('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`])
}

const isPlain = (part: string) => /^[\w./:@+-]+$/.test(part)

/**
 * On a desktop without a program of its own for this, a script opens the links. It knows no quotes and splits the
 * command at every blank, so it gets a command without any, which calls the real one.
 */
async function writeLauncher(path: string, command: string[]): Promise<string> {
  const quoted = command.map(part => `'${part.replaceAll("'", `'\\''`)}'`).join(' ')
  await writeFile(path, `#!/bin/sh\nexec ${quoted} "$@"\n`)
  await chmod(path, 0o755)
  return path
}

/** Sets quotes only where they are needed, as for a home whose path has a blank. */
function quoteForDesktopEntry(part: string): string {
  if (isPlain(part)) return part
  return `"${part
    .replace(/["`$\\]/g, '\\$&')
    .replace(/\\/g, '\\\\')
    .replace(/%/g, '%%')}"`
}

async function registerOnWindows(scheme: string, command: string[]): Promise<void> {
  const key = `HKCU\\Software\\Classes\\${scheme}`
  const open = [...command.map(part => `"${part}"`), '"%1"'].join(' ')
  await runProgram('reg', ['add', key, '/ve', '/d', `URL:${scheme}`, '/f'])
  await runProgram('reg', ['add', key, '/v', 'URL Protocol', '/d', '', '/f'])
  await runProgram('reg', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', open, '/f'])
}
