import type { PlatformFlags } from '../../Host'
import { macDesktop } from './helpers/macDesktop'
import { windowsDesktop } from './helpers/windowsDesktop'
import { linuxDesktop } from './linuxDesktop'
import type { NativeDesktop } from './NativeDesktop'

/** `icon` is the path of the application's picture. */
export function createNativeDesktop({ isMac, isWindows }: PlatformFlags, icon: string): NativeDesktop {
  if (isMac) return macDesktop(icon)
  if (isWindows) return windowsDesktop(icon)
  return linuxDesktop(icon)
}
