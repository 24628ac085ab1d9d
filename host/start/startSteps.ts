import type { Host } from '../Host'
import { registerAssistantAssetHandlers } from '../assistant/model/registerAssistantAssetHandlers'
import { registerQuickaddService } from '../assistant/registerQuickaddService'
import { registerAppleCalendarSyncService } from '../appleCalendar/registerAppleCalendarSyncService'
import {
  createSubWindows,
  registerQuickCaptureHandlers,
  registerQuickCaptureShortcut,
} from '../capture/installQuickCapture'
import { installFileLayer } from '../files/installFileLayer'
import { defaultMenu } from '../menus/defaultMenu'
import { installTray } from '../menus/tray'
import { modifyRequests } from '../outside/modifyRequests'
import { registerReminders } from '../reminders/registerReminders'
import { registerLoginRequests } from '../requests/loginRequests'
import { registerMiscRequests } from '../requests/miscRequests'
import { registerWindowRequests } from '../requests/windowRequests'
import { setupAutoUpdater } from '../updates/setupAutoUpdater'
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
  applicationMenu: host => host.shell.setApplicationMenu(defaultMenu(host)),
  tray: installTray,
  loginRequests: registerLoginRequests,
  systemEvents: forwardSystemEvents,
  windowRequests: registerWindowRequests,
  quickCaptureRequests: registerQuickCaptureHandlers,
  fileRequests: host => void installFileLayer(host),
  assistant: registerQuickaddService,
  miscRequests: registerMiscRequests,
  reminders: registerReminders,
  appleCalendar: registerAppleCalendarSyncService,
  assistantModel: registerAssistantAssetHandlers,
  requestModifiers: modifyRequests,
  mainWindow: createMainWindow,
  quickCaptureWindow: createSubWindows,
  quickCaptureShortcut: registerQuickCaptureShortcut,
  updater: setupAutoUpdater,
  firstLaunch: greet,
}

export async function runStartSteps(host: Host): Promise<void> {
  for (const name of order) await steps[name]?.(host)
}
