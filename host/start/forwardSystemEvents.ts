import { quickCaptureOf } from '../capture/installQuickCapture'
import type { Host } from '../Host'
import { inMainWindow } from '../menus/menuActions'

export function forwardSystemEvents(host: Host): void {
  const { shell, appWindows } = host
  shell.on('suspend', () => appWindows.main?.send('system:suspend'))
  shell.on('resume', () => appWindows.main?.send('system:resume'))
  shell.on('theme', dark => appWindows.main?.send('system:theme', dark))
  shell.on('search', async words => {
    // It would cover what is found, and keeps its text.
    await quickCaptureOf(host).close('Search')
    inMainWindow(host, main => main.send('search', words))
  })
}
