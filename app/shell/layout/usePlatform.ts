import { useServices } from '@/services'

/** Which system the window runs on. */
export function usePlatform() {
  const { os } = useServices().config
  return { isMac: os === 'mac', isWindows: os === 'windows', isLinux: os === 'linux' }
}
