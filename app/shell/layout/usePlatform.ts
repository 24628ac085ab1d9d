import { useServices } from '@/services'

/** Which system the window runs on, and whether the page draws the window's buttons. */
export function usePlatform() {
  const { os, systemFrame } = useServices().config
  return { isMac: os === 'mac', isWindows: os === 'windows', isLinux: os === 'linux', drawsButtons: !systemFrame }
}
