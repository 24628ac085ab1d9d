import type { DesktopShell } from '../shell/DesktopShell'

const opensAtOnce = new Set(['http:', 'https:', 'mailto:'])
/** Addresses of these kinds name files, or hold code that the program would run that opens them. */
const neverOpens = new Set(['file:', 'javascript:', 'vbscript:', 'data:', 'blob:', 'about:', 'view-source:'])

/**
 * Addresses stand in pages, feeds and issues of other people, and the system starts programs for some of them. So only
 * web and mail addresses open unasked.
 */
export async function openOutside(shell: DesktopShell, address: string): Promise<void> {
  if (!URL.canParse(address)) throw new Error('This is no address that could be opened')
  const { protocol, href } = new URL(address)
  if (neverOpens.has(protocol)) throw new Error(`Addresses that begin with "${protocol}" are not opened`)
  if (opensAtOnce.has(protocol) || (await askFirst(shell, protocol, href))) await shell.openAddress(href)
}

function askFirst(shell: DesktopShell, protocol: string, address: string): Promise<boolean> {
  return shell.pickers.confirm({
    message: `Open this address in the program that handles "${protocol}"?`,
    detail: address.length > 300 ? `${address.slice(0, 300)}…` : address,
    accept: 'Open',
  })
}
