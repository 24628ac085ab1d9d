import type { AssistantRequests } from './requests/assistant'
import type { CloudRequests } from './requests/cloud'
import type { DatabaseRequests } from './requests/database'
import type { EncryptionRequests } from './requests/encryption'
import type { IntegrationsRequests } from './requests/integrations'
import type { SearchRequests } from './requests/search'
import type { UtilsRequests } from './requests/utils'
import type {
  AnalyticsRequests,
  AppEventRequests,
  CrashReportRequests,
  DeviceRequests,
  ModalRequests,
  StoreRequests,
  ToastRequests,
} from './requests/window'

/** One row of a service's table: what an operation takes and what it answers. */
export interface Request<Payload = unknown, Reply = unknown> {
  payload: Payload
  reply: Reply
}

/** One function for every operation of a service, so that a forgotten one does not compile. */
export type Handlers<Requests> = {
  [Operation in keyof Requests]: Requests[Operation] extends Request<infer Payload, infer Reply>
    ? (payload: Payload) => Reply | Promise<Reply>
    : never
}

/** Who answers what. Sender and service are checked against the same table. */
export interface ServiceRequests {
  database: DatabaseRequests
  cloudService: CloudRequests
  integrations: IntegrationsRequests
  searchService: SearchRequests
  assistant: AssistantRequests
  encryption: EncryptionRequests
  utils: UtilsRequests
  store: StoreRequests
  deviceService: DeviceRequests
  crashReport: CrashReportRequests
  analytics: AnalyticsRequests
  appEvents: AppEventRequests
  toast: ToastRequests
  modalStack: ModalRequests
}

export type WorkerKey =
  'database' | 'cloudService' | 'integrations' | 'searchService' | 'assistant' | 'encryption' | 'utils'
export type AdapterKey = Exclude<keyof ServiceRequests, WorkerKey>

export type Operation<Key extends keyof ServiceRequests> = keyof ServiceRequests[Key] & string

export type PayloadOf<Key extends keyof ServiceRequests, Name extends Operation<Key>> =
  ServiceRequests[Key][Name] extends Request<infer Payload> ? Payload : never

export type ReplyOf<Key extends keyof ServiceRequests, Name extends Operation<Key>> =
  ServiceRequests[Key][Name] extends Request<infer _Payload, infer Reply> ? Reply : never
