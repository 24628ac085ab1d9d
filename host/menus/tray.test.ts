import { expect, test } from 'vitest'
import { getNested, setNested, type NestedValues } from '../../bridge/nestedValues'
import type { Host } from '../Host'
import { RequestTable } from '../requests/RequestTable'
import type { ShellWindow, Tray } from '../shell/DesktopShell'
import { installTray } from './tray'

function start(system: 'isMac' | 'isWindows' | 'isLinux', settings: NestedValues) {
  const trays: (Tray | null)[] = []
  const host = {
    platform: { [system]: true },
    requests: new RequestTable(),
    appWindows: {},
    store: {
      get: (key: string) => getNested(settings, key),
      set: (key: string, value: unknown) => setNested(settings, key, value),
    },
    shell: { setTray: (tray: Tray | null) => trays.push(tray) > 0 && tray !== null },
  } as unknown as Host
  installTray(host)
  return {
    host,
    trays,
    setTray: (isOn: boolean) => host.requests.answer('application:setTray', isOn, {} as ShellWindow),
  }
}

test.each([
  { system: 'isWindows', stored: undefined, count: 1 },
  { system: 'isWindows', stored: 'yes', count: 0 },
  { system: 'isLinux', stored: true, count: 0 },
] as const)('$system with the switch at $stored starts with $count tray', ({ system, stored, count }) => {
  expect(start(system, { platformOptions: { windowsTray: stored } }).trays).toHaveLength(count)
})

test('there is one tray at most, and hiding it changes one setting', () => {
  const settings = { platformOptions: { other: 1 } }
  const { host, trays, setTray } = start('isMac', settings)
  setTray(true)
  expect(trays).toHaveLength(1)

  trays[0]?.menu.find(entry => entry?.label === 'Hide from tray')?.click?.()
  expect([trays.at(-1), host.hasTray]).toEqual([null, false])
  expect(settings).toEqual({ platformOptions: { other: 1, windowsTray: false } })
})
