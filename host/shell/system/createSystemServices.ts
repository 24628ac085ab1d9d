import { dirname } from 'node:path'
import type { PlatformFlags } from '../../Host'
import type { SystemServices } from '../DesktopShell'
import { registerLinkScheme } from './linkScheme'
import { linuxPickers } from './pickers/linuxPickers'
import { macPickers } from './pickers/macPickers'
import { windowsPickers } from './pickers/windowsPickers'
import { runProgram, startProgram } from './runProgram'
import { createSecureStorage, systemKeyRing } from './secureStorage'

type Command = [program: string, ...args: string[]]

export function createSystemServices(platform: PlatformFlags, profile: string): SystemServices {
  const { isMac, isWindows } = platform
  const start = ([program, ...args]: Command) => startProgram(program, args)

  return {
    pickers: isMac ? macPickers : isWindows ? windowsPickers : linuxPickers,
    secureStorage: createSecureStorage(systemKeyRing(platform, profile)),
    openAddress: address => start(openAddressCommand(platform, address)),
    openSystemSettings: pane => start(settingsCommand(platform, pane)),
    revealFile: path => revealFile(platform, path),
    registerLinkScheme: (scheme, command) => registerLinkScheme(platform, scheme, command),
    // Loaded when first needed: it takes time that the start does not have.
    trash: async paths => (await import('trash')).default(paths, { glob: false }),
  }
}

function openAddressCommand({ isMac, isWindows }: PlatformFlags, address: string): Command {
  if (isMac) return ['open', address]
  return isWindows ? ['rundll32', 'url.dll,FileProtocolHandler', address] : ['xdg-open', address]
}

const macPanes: Record<string, string> = {
  notifications: 'x-apple.systempreferences:com.apple.preference.notifications',
  calendars: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Calendars',
}

function settingsCommand({ isMac, isWindows }: PlatformFlags, pane: string): Command {
  if (isMac) return ['open', macPanes[pane] ?? 'x-apple.systempreferences:']
  return isWindows ? ['explorer', `ms-settings:${pane}`] : ['gnome-control-center', pane]
}

async function revealFile({ isMac, isWindows }: PlatformFlags, path: string): Promise<void> {
  if (isMac) return void (await runProgram('open', ['-R', path]))
  // The explorer reports a failure even when it has shown the file.
  if (isWindows) return void (await runProgram('explorer', [`/select,${path}`]).catch(() => ''))

  const uri = `file://${path.split('/').map(encodeURIComponent).join('/')}`
  const fileManager = ['--session', '--dest=org.freedesktop.FileManager1', '--type=method_call']
  const call = [
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${uri}`,
    'string:',
  ]
  await runProgram('dbus-send', [...fileManager, ...call]).catch(() => startProgram('xdg-open', [dirname(path)]))
}
