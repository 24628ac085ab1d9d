import { expect, test } from 'vitest'
import type { Host } from '../Host'
import type { ShellWindow } from '../shell/DesktopShell'
import { RequestTable } from './RequestTable'
import { registerWindowRequests } from './windowRequests'

/** A window that remembers what was done to it. */
function windowThat(state: { isFullScreen?: boolean; isMaximized?: boolean }) {
  const done: string[] = []
  const actions = ['minimize', 'maximize', 'unmaximize', 'hide', 'close'].map(name => [
    name,
    () => void done.push(name),
  ])
  const window = {
    ...Object.fromEntries(actions),
    setFullScreen: (on: boolean) => void done.push(on ? 'enter full screen' : 'leave full screen'),
    isFullScreen: () => Promise.resolve(state.isFullScreen ?? false),
    isMaximized: () => Promise.resolve(state.isMaximized ?? false),
  } as unknown as ShellWindow
  return { done, window }
}

const mac = { isMac: true }
const linux = { isLinux: true }
const windows = { isWindows: true }

test.each([
  { name: 'Linux closes', platform: linux, request: 'close', does: ['close'] },
  { name: 'a Mac hides', platform: mac, request: 'close', does: ['hide'] },
  { name: 'Windows hides into the tray', platform: windows, hasTray: true, request: 'close', does: ['hide'] },
  { name: 'Windows closes without a tray', platform: windows, request: 'close', does: ['close'] },
  {
    name: 'full screen ends first',
    platform: mac,
    is: { isFullScreen: true },
    request: 'close',
    does: ['leave full screen', 'hide'],
  },
  { name: 'a Mac knows full screen', platform: mac, request: 'maximize', does: ['enter full screen'] },
  { name: 'others know maximized', platform: windows, request: 'maximize', does: ['maximize'] },
  { name: 'and restore', platform: linux, is: { isMaximized: true }, request: 'maximize', does: ['unmaximize'] },
])('$name', async ({ platform, hasTray = false, is = {}, request, does }) => {
  const { window, done } = windowThat(is)
  const requests = new RequestTable()
  registerWindowRequests({ requests, platform, hasTray, appWindows: { main: window } } as unknown as Host)
  await requests.answer(`window:${request}`, undefined, window)
  expect(done).toEqual(does)
})
