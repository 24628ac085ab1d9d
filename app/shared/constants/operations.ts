/**
 * The vocabulary of the message bus. The texts travel between threads and stand in stored records, so
 * they stay as they are, the odd spellings included.
 */

export const ServiceKey = {
  UTILS: 'utils',
  ASSISTANT: 'assistant',
  DATABASE: 'database',
  ENCRYPTION: 'encryption',
  INTEGRATIONS: 'integrations',
  STORE: 'store',
  SEARCH: 'searchService',
  DEVICE: 'deviceService',
  CLOUD: 'cloudService',
  WORKER: 'worker',
  CONVERTER: 'converter',
  TOAST: 'toast',
  CRASH_REPORT: 'crashReport',
  ANALYTICS: 'analytics',
  APP_EVENTS: 'appEvents',
  MODAL_STACK: 'modalStack',
} as const
export type ServiceKey = (typeof ServiceKey)[keyof typeof ServiceKey]

export const GenericOperation = {
  TRANSFER_PORT: 'generic transfer port',
  RESPONSE: 'generic response',
  EMIT: 'generic emit',
} as const
export type GenericOperation = (typeof GenericOperation)[keyof typeof GenericOperation]

export const AnalyticsOperation = {
  TRACK_EVENT: 'track event',
  PING: 'ping',
} as const
export type AnalyticsOperation = (typeof AnalyticsOperation)[keyof typeof AnalyticsOperation]

export const DatabaseOperation = {
  GET_USER: 'database get user',
  INITIALIZE_USER: 'database initialize user',
  INITIALIZE_CONFIG_DATABASE: 'database initialize config database',
  INITIALIZE_AVAILABE_VAULTS: 'database initialize available vaults',
  GET_ACTIVE_VAULT: 'database get active vault',
  SET_ACTIVE_VAULT: 'database set active vault',
  KEEP_VERSION: 'database keep version',
  DELETE_VAULT: 'database delete vault',
  LOAD_NEW_VAULT: 'database load new vault',
  LOAD_VAULT_CHANGES: 'database load vault changes',
  REGISTER_NEW_VAULT: 'database register new vault',
  REGISTER_CONFIG_SYNC_PROTOCOL: 'database register config sync protocol',
  REGISTER_SYNC_PROTOCOL: 'database register sync protocol',
  UNREGISTER_SYNC_PROTOCOL: 'database unregister sync protocol',
  SYNC_CONTENT_TO_DEVICE: 'database sync content to device',
  FIND_MOVED_VAULT: 'database find moved vault',
  NOTE_OWNERS: 'database note owners',
  AWAIT_FILE: 'database await file',
  PACE_FILES: 'database pace files',
  LEAVE_PAGE: 'database leave page',
  REMOVE_FILEPATH_FROM_ENTITIES: 'database remove filepath from entities',
  MIRROR_VAULT: 'database mirror vault',
  FILE_WATCHER_BATCH: 'file-watcher-batch',
  CONVERT_TO_MD: 'convert-to-md',
  GET_IMAGE_AVAILABLE_PATH: 'database get available filepath',
  LIST: 'database list',
  LIST_IDS: 'database list ids',
  LIST_HEADS: 'database list heads',
  LIST_READ: 'database list read',
  LIST_UNSAFE: 'database list unsafe',
  TELL_NAMES: 'database tell names',
  LIST_BY_IDS: 'database list by ids',
  LIST_BY_QUERY: 'database list by query',
  RETRIEVE: 'database retireve',
  SAVE: 'database save',
  DELETE: 'database delete',
  DELETE_BULK: 'database delete bulk',
  SAVE_BULK: 'database create bulk',
  DELETE_BATCH: 'database delete batch',
  INITIALIZE: 'database initialize',
  INITIALIZE_SYNC: 'database initialize sync',
  INITIALIZE_VAULTS_SYNC: 'database initialize vaults sync',
  CONNECT_SYNC: 'database connect sync',
  DISCONNECT_SYNC: 'database disconnect sync',
  LOGOUT: 'database logout',
  RESPONSE: 'database response',
  EMIT: 'database emit',
  CONNECTED_VAULTS: 'database connected vaults',
  IS_VAULT_CONNECTED: 'database is vault connected',
  IS_VAULT_LOCKED: 'database is vault locked',
  FORCE_SYNC: 'database force sync',
  ACCEPT_REMOTE_CHANGES: 'database accept remote changes',
  ACCEPT_LOCAL_CHANGES: 'database accept local changes',
  REINDEX_ASSISTANT_EMBEDDINGS: 'database reindex assistant embeddings',
  IMPORT_MARKDOWN: 'database import markdown',
  RESTORE_SESSION_KEY: 'database restore session key',
  DID_RESTORE_SESSION_KEY: 'database did restore session key',
  UNLOCK_PRIVATE_KEYS: 'database unlock encrypted vaults',
  ENABLE_ENCRYPTION_ON_VAULT: 'database enable encryption on vault',
  ENABLE_ENCRYPTION: 'database enable encryption',
  RETRIEVE_DECRYPTED_IMAGE: 'database retrieve decrypted image',
  CREATE_RECOVERY_KEY: 'database create recovery key',
  GET_PRIVATE_KEYS_FROM_RECOVERY: 'database get private keys from recovery',
  GET_RELEVANT_CONTENT: 'database get relevant content',
  GET_INTEGRATIONS_MYSELF: 'database get integration myself',
  DECRYPT_INTEGRATION: 'database decrypt',
  ARCHIVE: 'database archive',
} as const
export type DatabaseOperation = (typeof DatabaseOperation)[keyof typeof DatabaseOperation]

export const CloudOperation = {
  INITIALIZE: 'cloud intialize',
  CLEAR_CACHE: 'cloud clear cache',
  INITIAL_LOAD: 'cloud initial load',
  INITIAL_LOAD_DELETE_CHANGES: 'cloud initial load delete changes',
  RETRIEVE: 'cloud retrieve',
  LIST: 'cloud list',
  LIST_DELETE_CHANGES: 'cloud list delete changes',
  SAVE: 'cloud save',
  SAVE_BATCH: 'cloud save batch',
  DELETE: 'cloud delete',
  IS_ONLINE: 'cloud is online',
  REFRESH: 'cloud refresh token',
  REFRESH_CREDENTIALS: 'cloud refresh credentials',
  SET_TIMEZONE: 'cloud set timezone',
  REGISTER_WEBSOCKETS: 'cloud register websockets',
  QUICKADD: 'cloud quickadd',
  UPLOAD_IMAGE: 'cloud upload image',
  WEBSOCKETS_INITIALIZE: 'cloud websockets intialize',
  WEBSOCKETS_REGISTER_NAMESPACE: 'cloud websockets register namespace',
  WEBSOCKETS_DISCONNECT_NAMESPACE: 'cloud websockets disconnect namespace',
} as const
export type CloudOperation = (typeof CloudOperation)[keyof typeof CloudOperation]

export const GoogleCalendarOperation = {
  CONNECT: 'google integration connect',
  GET_CALENDARS: 'google integration get calendars',
  GET_EVENTS: 'google integration get events',
  CREATE_WATCH: 'google integration create watch',
  SAVE_EVENT: 'google integration save event',
  MOVE_EVENT: 'google integration move event',
  DELETE_EVENT: 'google integration delete event',
  WATCH_EMIT: 'google integration watch emit',
} as const
export type GoogleCalendarOperation = (typeof GoogleCalendarOperation)[keyof typeof GoogleCalendarOperation]

export const SearchOperation = {
  INDEX: 'search index',
  INITIAL_INDEX: 'search initial index',
  QUERY: 'search query',
  REMOVE: 'search remove',
  REMOVE_VAULT: 'search remove vault',
  INDEX_INTERACTION: 'search index interaction',
  GET_INTERACTIONS: 'search get interactions',
} as const
export type SearchOperation = (typeof SearchOperation)[keyof typeof SearchOperation]

export const AppleCalendarOperation = {
  GET_RANGE: 'apple integration get range',
} as const
export type AppleCalendarOperation = (typeof AppleCalendarOperation)[keyof typeof AppleCalendarOperation]

export const UtilsOperation = {
  INITIALIZE: 'utils initialize',
  CREATE_CARD_IMAGE: 'utils create card image',
  RETRIEVE_CARD_IMAGE: 'utils retrieve card image',
  INDEX_ENTITY: 'utils index entity',
  REMOVE_ENTITY: 'utils remove entity',
  PARSE_HTML_TO_MD: 'utils parse html to md',
  PARSE_MD_TO_HTML: 'utils parse md to html',
  IMPORT_MD: 'utils import md',
  RENEW_LINKS: 'utils renew links',
} as const
export type UtilsOperation = (typeof UtilsOperation)[keyof typeof UtilsOperation]

export const AssistantOperation = {
  GENERATE_MERMAID: 'assistant generate mermaid',
  GENERATE_MERMAID_LOCAL: 'local assistant generate mermaid',
  GENERATE_SUMMARY: 'assistant generate summary',
  GENERATE_SUMMARY_LOCAL: 'local assistant generate summary',
  QUERY_KNOWLEDGE_BASE: 'assistant query knowledge base',
  QUERY_KNOWLEDGE_BASE_LOCAL: 'local assistant query knowledge base',
  ASK_ASSISTANT: 'assistant ask assistant',
  CANCEL: 'assistant cancel',
  INITIALIZE: 'assistant initialize',
  SET_CONFIG: 'assistant set config',
  GET_TOOL_CONTEXT: 'assistant get tool context',
  VECTOR_INITIAL: 'assistant vector initial',
  VECTOR_INDEX: 'assistant vector index',
  VECTOR_REMOVE: 'assistant vector remove',
} as const
export type AssistantOperation = (typeof AssistantOperation)[keyof typeof AssistantOperation]

export const IntegrationsOperation = {
  START: 'integrations start',
  INITIALIZE: 'integrations initialize',
  MANUAL_RUN: 'integrations manual run',
  EMIT: 'integrations emit',
} as const
export type IntegrationsOperation = (typeof IntegrationsOperation)[keyof typeof IntegrationsOperation]

export const JiraOperation = {
  GET_ISSUE: 'jira integration get issue',
  GET_ISSUES: 'jira integration get issues',
  GET_PRIORITIES: 'jira integration get priorities',
  GET_STATUSES: 'jira integration get statuses',
  GET_MYSELF: 'jira integration get myself',
  GET_PROJECTS: 'jira integration get projects',
  GET_METADATA: 'jira integration get metadata',
  GET_USERS: 'jira integration get users',
  GET_COMMENTS: 'jira integration get comments',
  GET_ATTACHMENT: 'jira integration get attachment',
  WATCH_EMIT: 'jira integration watch emit',
  INITIALIZE: 'jira integration initialize',
  INITIALIZE_INTEGRATION: 'jira integration initialize integration',
  SAVE_ISSUE: 'jira integration save issue',
  REFRESH_CREDENTIALS: 'jira integration refresh credentials',
} as const
export type JiraOperation = (typeof JiraOperation)[keyof typeof JiraOperation]

export const ConverterOperation = {
  TO_MARKDOWN: 'converter to markdown',
  TO_HTML: 'converter to html',
} as const
export type ConverterOperation = (typeof ConverterOperation)[keyof typeof ConverterOperation]
