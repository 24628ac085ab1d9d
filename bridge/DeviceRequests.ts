import type { Request } from '@/shared/bus/requests'
import type { QuickaddQuestion, QuickaddReply } from '@/shared/quickAdd'
import type { AppleCalendar, AppleEvent, AppleEventWindow } from '@/shared/integrations'
import type { OutsideAnswer, OutsideRequest } from '@/shared/outside'
import type { CalendarEvent, ChangeRecord, Integration, LocalConfig, Task } from '@/shared/records'
import type { VaultFolderRequests } from '@/shared/vaultFolder'

export interface ModelState {
  model: string
  fetchStatus: 'not-started' | 'in-progress' | 'error' | 'success'
  state: 'not-ready' | 'ready'
  path: string | null
}

/** What the device drivers take and answer, by driver word and method. A request that answers `void` is only sent. */
export interface DeviceRequests extends VaultFolderRequests {
  /** Tells the Quick Capture window that another vault is active. */
  'vault:broadcastChange': Request<{ vaultId: string }, void>

  'notification:initialize': Request<{ vaultId: string; localConfig: LocalConfig[]; integrations: Integration[] }, void>
  'notification:schedule': Request<(CalendarEvent | Task)[], void>
  'notification:updateEvent': Request<{ vaultId: string; change: ChangeRecord<CalendarEvent | Task> }, void>
  'notification:updateIntegration': Request<{ vaultId: string; change: ChangeRecord<Integration> }, void>
  'notification:updateLocalConfig': Request<{ vaultId: string; change: LocalConfig[] }, void>
  'notification:removeVault': Request<{ vaultId: string }, void>

  'network:isOnline': Request<void, boolean>
  /** For the services that allow no browser to ask them. */
  'network:fetch': Request<OutsideRequest, OutsideAnswer>

  'assistant:quickadd': Request<QuickaddQuestion, QuickaddReply>
  'assistant:isActive': Request<void, boolean>

  'assistantAssetsManager:getModelState': Request<void, ModelState>
  'assistantAssetsManager:fetchModel': Request<void, void>
  'assistantAssetsManager:cancelFetchModel': Request<void, void>
  'assistantAssetsManager:deleteModel': Request<void, void>

  'appleCalendarSync:openPreferences': Request<void, void>
  'appleCalendarSync:getAccessStatus': Request<void, number>
  'appleCalendarSync:requestAccess': Request<void, boolean>
  'appleCalendarSync:events': Request<AppleEventWindow | void, AppleEvent[]>
  'appleCalendarSync:calendars': Request<void, AppleCalendar[]>
}

export type DeviceChannel = keyof DeviceRequests

/** The request channels of the device drivers. */
export const DEVICE_ACTIONS = {
  FILE_EXISTS: 'entity:exists',
  FILES_EXIST: 'entity:existsBatch',
  ENTITY_READ: 'entity:read',
  ENTITY_BATCH_READ: 'entity:batchRead',
  ENTITY_CREATE: 'entity:create',
  ENTITY_CREATE_BATCH: 'entity:createBatch',
  ENTITY_UPDATE: 'entity:update',
  ENTITY_UPDATE_BATCH: 'entity:updateBatch',
  ENTITY_MOVE_BATCH: 'entity:moveBatch',
  ENTITY_REMOVE: 'entity:delete',

  IS_DIR: 'project:isDir',
  PROJECT_READ: 'project:read',
  PROJECT_LIST: 'project:list',
  PROJECT_LIST_RECURSIVE: 'project:listRecursive',
  PARSE_FILEPATH: 'project:parseFilepath',
  PROJECT_CREATE: 'project:create',
  PROJECT_CREATE_BATCH: 'project:createBatch',
  PROJECT_UPDATE: 'project:update',
  PROJECT_REMOVE: 'project:delete',
  PROJECT_LIST_STAYING: 'project:listStaying',

  VAULT_EXISTS: 'vault:exists',
  VAULT_MAKE_ANEW: 'vault:makeAnew',
  VAULT_IS_BLANK: 'vault:isBlank',
  VAULT_MARK_FILLED: 'vault:markFilled',
  VAULT_LIST: 'vault:list',
  VAULT_CHANGE: 'vault:broadcastChange',
  VAULT_WATCH_REGISTER: 'vault:registerWatch',
  VAULT_WATCH_REMOVE: 'vault:removeWatch',
  VAULT_LOOK_AROUND: 'vault:lookAround',
  GET_VAULT_STRUCTURE: 'vault:getStructure',
  VAULT_LIST_MISSING: 'vault:listMissing',
  VAULT_NOTE_OWNERS: 'vault:noteOwners',
  VAULT_LIST_OWNERS: 'vault:listOwners',
  VAULT_LAST_FOLDER: 'vault:lastFolder',
  VAULT_FIND_FILE: 'vault:findFile',
  CREATE_ROOT_FOLDER: 'vault:createRootFolder',
  IS_FOLDER_EMPTY: 'vault:isFolderEmpty',

  ATTACHMENT_EXISTS: 'attachment:exists',
  ATTACHMENT_READ: 'attachment:read',
  ATTACHMENT_COPY: 'attachment:copy',
  ATTACHMENT_CREATE: 'attachment:create',
  ATTACHMENT_CREATE_BATCH: 'attachment:createBatch',
  ATTACHMENT_MOVE: 'attachment:move',
  ATTACHMENT_DELETE: 'attachment:delete',

  IMAGE_READ: 'image:read',
  IMAGE_CREATE: 'image:save',
  IMAGE_REMOVE: 'image:delete',
  MEDIA_MAP: 'image:mediaMap',

  NOTIFICATION_INITIALIZE: 'notification:initialize',
  NOTIFICATION_SCHEDULE: 'notification:schedule',
  NOTIFICATION_UPDATE_EVENT: 'notification:updateEvent',
  NOTIFICATION_UPDATE_INTEGRATION: 'notification:updateIntegration',
  NOTIFICATION_UPDATE_LOCAL_CONFIG: 'notification:updateLocalConfig',
  NOTIFICATION_REMOVE_VAULT: 'notification:removeVault',

  NETWORK_ONLINE: 'network:isOnline',
  NETWORK_FETCH: 'network:fetch',

  ASSISTANT_QUICKADD: 'assistant:quickadd',
  ASSISTANT_ACTIVE: 'assistant:isActive',
  ASSISTANT_ASSET_STATUS: 'assistantAssetsManager:getModelState',
  ASSISTANT_ASSET_FETCH: 'assistantAssetsManager:fetchModel',
  ASSISTANT_ASSET_FETCH_CANCEL: 'assistantAssetsManager:cancelFetchModel',
  ASSISTANT_ASSET_DELETE: 'assistantAssetsManager:deleteModel',

  APPLE_CALENDAR_OPEN_PREFERENCES: 'appleCalendarSync:openPreferences',
  APPLE_CALENDAR_ACCESS_STATUS: 'appleCalendarSync:getAccessStatus',
  APPLE_CALENDAR_REQUEST_ACCESS: 'appleCalendarSync:requestAccess',
  APPLE_CALENDAR_EVENTS: 'appleCalendarSync:events',
  APPLE_CALENDAR_CALENDARS: 'appleCalendarSync:calendars',
} as const satisfies Record<string, DeviceChannel>

/** Does not compile while a request has no channel. */
export type EveryRequestHasAChannel =
  Exclude<DeviceChannel, (typeof DEVICE_ACTIONS)[keyof typeof DEVICE_ACTIONS]> extends never ? true : never
export const everyRequestHasAChannel: EveryRequestHasAChannel = true
