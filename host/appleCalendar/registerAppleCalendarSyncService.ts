import { join } from 'node:path'
import type { Host } from '../Host'

/** On other systems nobody answers these requests, so they fail. */
export async function registerAppleCalendarSyncService(host: Host): Promise<void> {
  if (!host.platform.isMac) return
  const { requests, appWindows, shell } = host
  const { AppleCalendarNativeAPI } = await import('./AppleCalendarNativeAPI')
  const calendar = new AppleCalendarNativeAPI(join(host.profile, 'acs.notifications'), {
    onChange: () => appWindows.main?.send('apple-calendar-sync'),
    log: line => appWindows.main?.send('host-log', line),
  })

  requests.register('appleCalendarSync:getAccessStatus', () => calendar.getAuthorizationStatus())
  requests.register('appleCalendarSync:requestAccess', () => calendar.requestAccess())
  requests.register('appleCalendarSync:calendars', () => calendar.getCalendars())
  requests.register('appleCalendarSync:events', window => calendar.getEvents(window?.from, window?.to))
  requests.register('appleCalendarSync:openPreferences', () => shell.openSystemSettings('calendars'))
  host.beforeQuit(() => calendar.stop())
}
