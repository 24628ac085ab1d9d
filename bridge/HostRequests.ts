import type { Request } from '@/shared/bus/requests'
import type { DeviceRequests } from './DeviceRequests'
import type { DirectoryOptions, DroppedFile } from './HostBridge'
import type { CapturedPage, UpdateCheck } from './HostEvents'

/** Everything that a page can ask of the host: the device drivers' requests, and those behind `hostBridge`. */
export interface HostRequests extends DeviceRequests {
  'window:maximize': Request<void, void>
  'window:minimize': Request<void, void>
  'window:close': Request<void, void>
  'window:focusState': Request<void, boolean>
  'window:isMaximized': Request<void, boolean>
  'window:openDevTools': Request<void, void>

  'crypto:encrypt': Request<string, string>
  'crypto:decrypt': Request<string, string>

  'store:set': Request<{ key: string; value: unknown }, void>
  'store:delete': Request<string, void>

  'system:openExternal': Request<string, void>
  'system:openPreferences': Request<string, void>
  'system:showItemInFolder': Request<string, void>
  /** A file of a vault, with the system's program for it. False when it is not there. */
  'system:openFile': Request<string, boolean>
  'system:selectDirectory': Request<DirectoryOptions, string | null>
  'system:selectFiles': Request<Pick<DirectoryOptions, 'buttonLabel'>, string[]>
  'system:answerPath': Request<string | null, string | null>
  'system:createFolder': Request<{ path: string; folderName: string }, string | undefined>
  'system:saveAs': Request<{ data: string; filename: string }, boolean>
  'system:keepDroppedFiles': Request<DroppedFile[], string[]>

  'application:restart': Request<void, void>
  'application:setTray': Request<boolean, void>
  'application:setQCShortcut': Request<{ previous: string; next: string }, void>
  'application:checkForUpdates': Request<void, UpdateCheck>
  'application:updateAndRestart': Request<void, void>

  'quickCapture:close': Request<string, void>
  'quickCapture:appendToDailyDoc': Request<string, void>
  'quickCapture:addPage': Request<CapturedPage, void>
  'quickCapture:resize': Request<number, void>
  'quickCapture:trackEvent': Request<{ eventType: string; properties?: Record<string, unknown> }, void>

  'login:open': Request<string, boolean>
  'login:close': Request<void, boolean>
  'login:login': Request<unknown, boolean>
  'login:addIntegration': Request<string, boolean>
}

export type HostChannel = keyof HostRequests
