import type { Host } from '../Host'

export function forwardSystemEvents({ shell, appWindows }: Host): void {
  shell.on('suspend', () => appWindows.main?.send('system:suspend'))
  shell.on('resume', () => appWindows.main?.send('system:resume'))
  shell.on('theme', dark => appWindows.main?.send('system:theme', dark))
}
