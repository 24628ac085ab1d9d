import { expect, test, vi } from 'vitest'
import type { Host } from '../Host'
import { registerMiscRequests } from '../requests/miscRequests'
import { RequestTable } from '../requests/RequestTable'
import type { ShellWindow } from '../shell/DesktopShell'
import { quickCaptureOf, registerQuickCaptureShortcut } from './installQuickCapture'

async function start(system: 'isLinux' | 'isMac') {
  const settings = new Map<string, unknown>()
  const bound: string[] = []
  const host = {
    platform: { [system]: true },
    requests: new RequestTable(),
    appWindows: {},
    store: settings,
    shell: { opensPanelsUnseen: false, bindShortcut: (keys: string[]) => Promise.resolve(bound.push(keys.join('+'))) },
  } as unknown as Host
  registerMiscRequests(host)
  registerQuickCaptureShortcut(host)
  await quickCaptureOf(host).createQuickNoteWindow()
  const ask = (name: string, value: unknown) => host.requests.answer(name, value, {} as ShellWindow)
  return {
    bound,
    setKeys: (next: string) => ask('application:setQCShortcut', { previous: '', next }),
    allow: (value: boolean) => ask('store:set', { key: 'quickCaptureOptions.allowQuickCapture', value }),
  }
}

test('while Quick Capture is off, other programs have its keys', async () => {
  const { bound, setKeys, allow } = await start('isLinux')
  await setKeys('meta+shift+space')
  void allow(false)
  await setKeys('alt+space')
  void allow(true)
  await vi.waitFor(() => expect(bound).toEqual(['ctrl+shift+space', '', '', 'alt+space']))
})

test.each([
  { system: 'isLinux', keybind: 'meta+j', keys: 'ctrl+j' },
  { system: 'isLinux', keybind: 'super+j', keys: 'meta+j' },
  { system: 'isLinux', keybind: 'meta+ctrl+j', keys: 'meta+ctrl+j' },
  { system: 'isMac', keybind: 'meta+j', keys: 'meta+j' },
] as const)('$keybind binds $keys ($system)', async ({ system, keybind, keys }) => {
  const { bound, setKeys } = await start(system)
  await setKeys(keybind)
  expect(bound).toEqual([keys])
})
