import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { Script } from 'node:vm'
import { expect, onTestFinished, test, vi } from 'vitest'
import { AppleCalendarNativeAPI } from './AppleCalendarNativeAPI'
import { helperScript } from './helperScript'

/** Stands in for the system's script runner with the helper in it. */
const standIn = `#!/bin/sh
case "$5" in
  getAuthorizationStatus) echo 3 ;;
  getEvents) echo "[$6, $7]" ;;
  getCalendars) echo 'no JSON' ;;
  requestAccess) echo '{"granted": 0, "error": 100}' ;;
  setNotificationPath) echo changed > "$6" ;;
esac`

test.skipIf(process.platform === 'win32')("the helper's answers, failures and news reach the window", async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-helper-'))
  await writeFile(join(folder, 'osascript'), standIn, { mode: 0o755 })
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  vi.spyOn(console, 'warn').mockReturnValue()
  const onChange = vi.fn()
  const calendar = new AppleCalendarNativeAPI(join(folder, 'acs.notifications'), { onChange, log: () => {} })
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    await calendar.stop()
    await rm(folder, { recursive: true })
  })

  expect(await calendar.getEvents()).toEqual([-7, 7])
  expect(await calendar.getCalendars()).toEqual([])
  await expect(calendar.requestAccess()).rejects.toThrow('error while requesting access')
  expect(await calendar.getAuthorizationStatus()).toBe(3)
  await vi.waitFor(() => expect(onChange).toHaveBeenCalled(), { timeout: 5000 })
})

test('the helper is a valid script', () => {
  expect(() => new Script(helperScript)).not.toThrow()
})
