import { lstat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { DesktopShell } from '../shell/DesktopShell'
import type { FileLayer } from './FileLayer'

/** Anyone can put a program into a vault, and a link to it. */
const programs = new Set(
  (
    'app appimage appref-ms bat chm cmd com command cpl desktop dll exe hta inf jar js jse jsp lnk msc msi msp pif pl ps1 py rb ' +
    'reg run scf scpt scr sh terminal tool url vb vbe vbs webloc workflow ws wsc wsf wsh'
  ).split(' '),
)

/** A document opens with the program that the system has for it; what could run is only shown where it lies. */
export async function openFile(
  path: string,
  layer: Pick<FileLayer, 'isInVault'>,
  shell: Pick<DesktopShell, 'openAddress' | 'revealFile'>,
): Promise<boolean> {
  const stats = (await layer.isInVault(path)) ? await lstat(path).catch(() => null) : null
  if (!stats) return false
  const mayRun = !stats.isFile() || Boolean(process.platform !== 'win32' && stats.mode & 0o111)
  const type = extname(path).slice(1).toLowerCase()
  if (mayRun || !type || programs.has(type)) await shell.revealFile(path)
  else await shell.openAddress(path)
  return true
}
