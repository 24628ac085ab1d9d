import type { JiraRefusedEdit } from '../../jira'
import type { Vault } from '../../records'
import type { AppleCalendar, AppleEvent, AppleEventWindow } from '../../integrations'
import type { OutsideAnswer, OutsideRequest } from '../../outside/OutsideRequest'
import type { VaultFolderRequests } from '../../vaultFolder'
import type { Request } from '../requests'
import type { AssistantMessage } from './assistant'

/** "getters:" or "dispatch:" and a store path, such as "dispatch:vault/setSyncStatus". */
export interface StoreRequests {
  [getter: `getters:${string}`]: Request
  [action: `dispatch:${string}`]: Request
}

/** A device driver, ":" and its method, such as "entity:create". */
export interface DeviceRequests extends VaultFolderRequests {
  /** With the system's secure storage; null where there is none, or it stays locked. */
  'subtle:encrypt': Request<{ data: string }, string | null>
  'subtle:decrypt': Request<{ data: string }, string | null>
  /** Null off the desktop. */
  'network:fetch': Request<OutsideRequest, OutsideAnswer | null>
  'appleCalendarSync:getAccessStatus': Request<void, number>
  'appleCalendarSync:calendars': Request<void, AppleCalendar[]>
  'appleCalendarSync:events': Request<AppleEventWindow, AppleEvent[]>
  [driverMethod: `${string}:${string}`]: Request
  'generic transfer port': Request<unknown, null>
}

export interface CrashReportRequests {
  trackEvent: Request<{ message: string }, void>
  trackError: Request<unknown, void>
}

export interface AnalyticsRequests {
  'track event': Request<{ eventType: string; properties?: Record<string, unknown> }, void>
  /** The payload names the activity. */
  ping: Request<string, void>
}

/** Events that workers raise in the window, and what their listeners get. */
export interface WorkerEvents {
  'auth:expired': []
  'encryption:passphrase': []
  /** A vault of this device has no folder yet. */
  'force-filepath': [vault: Vault]
  'jira-edit-refused': [edit: JiraRefusedEdit]
  'storage-emptied': []
  'vaults-initialized': []
  [requestId: `assistant-summary-emit-${string}`]: [message: AssistantMessage]
  [chatId: `assistant-ask-emit-${string}`]: [message: AssistantMessage]
}

export interface AppEventRequests {
  emit: Request<
    { [Name in keyof WorkerEvents]: { event: Name; data?: WorkerEvents[Name][0] } }[keyof WorkerEvents],
    void
  >
  redirect: Request<{ route: string }, void>
}

export interface ToastRequests {
  message: Request<{ message: string }, void>
  'sidebar-update': Request<undefined, void>
}

export interface ModalRequests {
  show: Request<{ component: string; bind?: Record<string, unknown> }, void>
}
