import type { Host } from '../Host'
import { registerQuickaddService } from '../assistant/registerQuickaddService'
import { registerAppleCalendarSyncService } from '../appleCalendar/registerAppleCalendarSyncService'
import { installFileLayer } from '../files/installFileLayer'
import { modifyRequests } from '../outside/modifyRequests'
import { registerLoginRequests } from '../requests/loginRequests'
import { registerMiscRequests } from '../requests/miscRequests'
import { registerWindowRequests } from '../requests/windowRequests'
import { createMainWindow } from '../windows/createMainWindow'
import { forwardSystemEvents } from './forwardSystemEvents'
import { greet } from './greet'

type Step = (host: Host) => void | Promise<void>

/**
 * The order in which the host comes up once the desktop is there. Every request has its handler before the first window
 * exists. A feature of the host joins by being added to the steps under its name.
 */
const order = [
  'applicationMenu',
  'dockMenu',
  'tray',
  'loginRequests',
  'systemEvents',
  'windowRequests',
  'quickCaptureRequests',
  'fileRequests',
  'assistant',
  'miscRequests',
  'reminders',
  'appleCalendar',
  'assistantModel',
  'requestModifiers',
  'mainWindow',
  'quickCaptureWindow',
  'quickCaptureShortcut',
  'updater',
  'firstLaunch',
] as const

const steps: Partial<Record<(typeof order)[number], Step>> = {
  loginRequests: registerLoginRequests,
  systemEvents: forwardSystemEvents,
  windowRequests: registerWindowRequests,
  fileRequests: host => void installFileLayer(host),
  assistant: registerQuickaddService,
  miscRequests: registerMiscRequests,
  appleCalendar: registerAppleCalendarSyncService,
  requestModifiers: modifyRequests,
  mainWindow: createMainWindow,
  firstLaunch: greet,
}

export async function runStartSteps(host: Host): Promise<void> {
  for (const name of order) await steps[name]?.(host)
}
