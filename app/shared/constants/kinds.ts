/** Ids of the local configuration records of a vault, in its table "_config". */
export const LocalConfigKey = {
  IDB_ENTITIES_POST_UPGRADE_SYNC: 'idbEntitiesPostUpgradeSynced',
  IDB_VAULT_DEVICE_SYNC_STATUS: 'idbVaultDeviceSyncStatus',
  TASK_VIEW_SETTINGS: 'taskViewSettings',
  TAB_SETTINGS: 'tabSettings',
} as const
export type LocalConfigKey = (typeof LocalConfigKey)[keyof typeof LocalConfigKey]

/** The `type` of an integration record. */
export const IntegrationType = {
  GITHUB: 'github',
  ICS_CALENDAR: 'ics_calendar',
  GOOGLE_CALENDAR: 'google_calendar',
  JIRA: 'jira',
  LINEAR: 'linear',
  APPLE_CALENDAR: 'apple_calendar',
  AI_ASSISTANT: 'ai_assistant',
} as const
export type IntegrationType = (typeof IntegrationType)[keyof typeof IntegrationType]

/** Kinds of files in a vault folder. */
export const FileType = {
  MARKDOWN: 'markdown',
  ATTACHMENT: 'attachment',
  CONFIG: 'config',
  UNSUPPORTED: 'unsupported',
} as const
export type FileType = (typeof FileType)[keyof typeof FileType]

/** The `state` of a vault's cloud status shown in the window. */
export const CloudVaultState = {
  OKAY: 'okay',
  ERROR: 'error',
  CLOUD_VAULT_LOADING: 'cloud_vault_loading',
  CLOUD_VAULT_SENDING: 'cloud_vault_sending',
  IMPORTING_NEW_VAULT: 'importing_new_vault',
  IMPORTING_NEW_CHANGES: 'importing_new_changes',
  ENCRYPTING_VAULT: 'encrypting_vault',
} as const
export type CloudVaultState = (typeof CloudVaultState)[keyof typeof CloudVaultState]

/** The `type` of a tab. */
export const TabType = {
  DOCUMENT: 'document',
  MY_DAY: 'my_day',
  NEW: 'new',
  JIRA_APP: 'jira_app',
  GITHUB_APP: 'github_app',
  VIEW: 'view',
  PROJECT: 'project',
  LINEAR_APP: 'linear_app',
  ARCHIVE: 'archive',
  ASSISTANT: 'assistant',
} as const
export type TabType = (typeof TabType)[keyof typeof TabType]

/** The `panelType` in a My Day tab's data. */
export const PanelType = {
  MY_DAY: 'my_day',
} as const
export type PanelType = (typeof PanelType)[keyof typeof PanelType]

/** A page's `pageStatus`. */
export const PageStatus = {
  TODO: 'todo',
  IN_PROGRESS: 'in progress',
  DONE: 'done',
} as const
export type PageStatus = (typeof PageStatus)[keyof typeof PageStatus]

export const StatusCategoryColor = {
  TODO: '#677589',
  IN_PROGRESS: '#4B7ED1',
  DONE: '#59B17C',
} as const
export type StatusCategoryColor = (typeof StatusCategoryColor)[keyof typeof StatusCategoryColor]

/** A folder record's `type`. */
export const FolderType = {
  FOLDER: 'folder',
  PROJECT: 'project',
} as const
export type FolderType = (typeof FolderType)[keyof typeof FolderType]

/** The kind of a sidebar row. */
export const SidebarEntityType = {
  PROJECT: 'project',
  VIEW: 'view',
} as const
export type SidebarEntityType = (typeof SidebarEntityType)[keyof typeof SidebarEntityType]

/** The kinds of pages the sidebar can hide. */
export const SidebarHideType = {
  STATUS: 'status',
  DATE: 'date',
  CLIP: 'clip',
} as const
export type SidebarHideType = (typeof SidebarHideType)[keyof typeof SidebarHideType]

/** What a page list shows. */
export const PageListType = {
  PROJECT: 'project',
  VIEW: 'view',
} as const
export type PageListType = (typeof PageListType)[keyof typeof PageListType]

/** The kinds of rows in a page list. */
export const PageListEntityType = {
  PAGE: 'page',
  TASK: 'task',
  SECTION_HEADER: 'section_header',
  PAGE_ADDER: 'page_adder',
  HEADER: 'header',
} as const
export type PageListEntityType = (typeof PageListEntityType)[keyof typeof PageListEntityType]

/** A view's `type`. */
export const ViewType = {
  ACTIVE: 'active',
  ALL_PAGES: 'all_pages',
  ARCHIVE: 'archive',
  CUSTOM: 'custom',
  TEMPLATES: 'templates',
} as const
export type ViewType = (typeof ViewType)[keyof typeof ViewType]

/** A view's `groupBy`. */
export const GroupingOptions = {
  PAGE_STATUS: 'pageStatus',
  FOLDER: 'folder',
  NONE: 'none',
} as const
export type GroupingOptions = (typeof GroupingOptions)[keyof typeof GroupingOptions]

/** A list's `sortBy`. */
export const SortingOptions = {
  MANUAL: 'manual',
  TITLE: 'title',
  DATE: 'date',
  DOCUMENT: 'document',
  LABEL: 'label',
  UPDATED_AT: 'updatedAt',
  CREATED_AT: 'createdAt',
  TIME: 'time',
  ASSIGNEE: 'assignee',
  KEY: 'key',
  PRIORITY: 'priority',
} as const
export type SortingOptions = (typeof SortingOptions)[keyof typeof SortingOptions]

/** The source a list takes its items from. */
export const TaskSource = {
  MY_DAY: 'my_day',
  VAULT: 'vault',
} as const
export type TaskSource = (typeof TaskSource)[keyof typeof TaskSource]

/** The kinds of search entries and results. */
export const SearchIndex = {
  EVENT: 'event',
  MY_DAY: 'my-day',
  DOCUMENT: 'document',
  NEW_DOCUMENT: 'new-document',
  TEMPLATE: 'template',
  OPEN_SEARCH: 'open-search',
  JIRA_ISSUE: 'jira',
  INTERACTIONS: 'interactions',
  COMMANDS: 'commands',
  ASSISTANT_QUERY: 'assistant-query',
  ASSISTANT_ANSWER: 'assistant-answer',
  INTEGRATION_DATA: 'integration-data',
  SEARCH: 'search',
  TASK: 'task',
  SETTINGS: 'settings',
  VIEW: 'view',
  FOLDER: 'folder',
  PROJECT: 'project',
} as const
export type SearchIndex = (typeof SearchIndex)[keyof typeof SearchIndex]

/** What search entries that are found from every vault bear in place of a vault's id. */
export const sharedVaults: readonly string[] = ['commands', 'settings']

/** The kinds of records indexed for the assistant. */
export const AssistantIndex = {
  DOCUMENT: 'document',
} as const
export type AssistantIndex = (typeof AssistantIndex)[keyof typeof AssistantIndex]

/** The editor's extension sets. */
export const EditorType = {
  FULL: 'full',
  BASIC: 'basic',
} as const
export type EditorType = (typeof EditorType)[keyof typeof EditorType]

/** Kinds of property fields. */
export const FieldType = {
  DATETIME: 'datetime',
  SINGLE_SELECT: 'select',
  MULTI_SELECT: 'select',
} as const
export type FieldType = (typeof FieldType)[keyof typeof FieldType]

/** The `action` of a task notification. */
export const TaskActions = {
  CREATE: 'create',
  DELETE: 'delete',
  DELETE_MULTIPLE: 'delete multiple',
  UPDATE: 'update',
  SCHEDULE: 'schedule',
  CONVERT: 'convert to task',
} as const
export type TaskActions = (typeof TaskActions)[keyof typeof TaskActions]

/** The `action` of a page or issue notification. */
export const PageActions = {
  UPDATE: 'update',
  CLIP: 'clip',
  UNCLIP: 'page remove',
  SCHEDULE: 'schedule',
} as const
export type PageActions = (typeof PageActions)[keyof typeof PageActions]

/** "redirect" gives a general notification a button that runs a function, such as "Undo". */
export const NotificationActions = {
  REDIRECT: 'redirect',
} as const
export type NotificationActions = (typeof NotificationActions)[keyof typeof NotificationActions]

export const TimeFormat = {
  HOUR_12: 'HOUR_12',
  HOUR_24: 'HOUR_24',
} as const
export type TimeFormat = (typeof TimeFormat)[keyof typeof TimeFormat]

export const DateFormat = {
  US: 'US',
  EU: 'EU',
} as const
export type DateFormat = (typeof DateFormat)[keyof typeof DateFormat]

export const ThemeMode = {
  DARK: 'DARK',
  LIGHT: 'LIGHT',
  OS: 'OS',
} as const
export type ThemeMode = (typeof ThemeMode)[keyof typeof ThemeMode]

export const SyncStatusCode = {
  ERROR: -1,
  OFFLINE: 0,
  CONNECTING: 1,
  ONLINE: 2,
  SYNCING: 3,
  ERROR_WILL_RETRY: 4,
} as const
export type SyncStatusCode = (typeof SyncStatusCode)[keyof typeof SyncStatusCode]

/** The kinds of records that the converters know by path. */
export const EntityType = {
  USER: 'user',
  TASK: 'task',
  LABEL: 'label',
  FOLDER: 'folder',
  IMAGE: 'image',
  DEVICE_MEDIA: 'device_media',
  DOCUMENT: 'document',
  EVENT: 'event',
  VAULT: 'vault',
  INTEGRATION_DATA: 'integration_data',
  UNKNOWN: 'unknown',
} as const
export type EntityType = (typeof EntityType)[keyof typeof EntityType]
