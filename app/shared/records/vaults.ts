import type { GroupingOptions, SortingOptions, ViewType } from '../constants'
import type { HeldKeys } from '../encryption/UserKeySet'
import type { RecordStatus } from './pages'

export interface VaultPreferences {
  /** The page whose content every new daily page starts with. */
  myDayTemplateId?: string | null
  /** How long before their start tasks and events remind on all devices, by the names of their local settings. */
  reminders?: Record<string, { method: 'popup'; minutes: number }[]>
  [name: string]: unknown
}

export interface Vault {
  id: string
  name: string
  /** A colour's id, or a colour itself. */
  color: string
  /** The folder on disk. */
  filepath?: string | null
  type: 'local' | 'remote'
  status?: RecordStatus
  preferences?: VaultPreferences
  /** On its way out of the cloud: when it is gone there, it stays on this device. */
  staysHere?: boolean | null
  encryptionKey?: string | null
  createdAt?: string
  updatedAt?: string
}

export interface Credentials {
  accessToken?: string
  refreshToken?: string
  /** When the access token expires. */
  expiresAt?: string | number
}

export interface User {
  id: string
  email?: string
  name?: string | null
  picture?: string
  credentials?: Credentials | null
  privateKeys?: string | null
  passphraseSalt?: string | null
  hkdfSalt?: string | null
  /** Names the key set in `privateKeys`, which can be put under other passphrases. */
  keySetId?: string | null
  /** Stays on this device. */
  heldKeys?: HeldKeys | null
  compatibility?: { minimal: string }
  [field: string]: unknown
}

export type RuleOperation =
  | 'eq'
  | 'neq'
  | 'gt'
  | 'gte'
  | 'lt'
  | 'lte'
  | 'in'
  | 'notin'
  | 'isSet'
  | 'has'
  | 'isNotSet'
  | 'overlap'
  | 'nooverlap'
  | 'lengt'
  | 'lenlt'
  | 'leneq'
  | 'isundefined'
  | 'isnull'

export interface ViewRule {
  property: string
  operation: RuleOperation
  value?: unknown
}
export interface ViewRuleGroup {
  combine: 'and' | 'or'
  /** Without one it is empty. */
  definition?: ViewDefinition
}
export type ViewDefinition = (ViewRule | ViewRuleGroup)[]

export interface ViewOptions {
  groupBy?: GroupingOptions
  sortBy?: SortingOptions
  sortDirection?: 'asc' | 'desc'
  collapsed?: Record<string, boolean>
  showTasks?: boolean
  hideCompletedTasks?: boolean
  selectedDisplayProperties?: string[]
}

/** A saved list of pages. */
export interface View {
  id: string
  vaultId?: string
  isDefault: boolean
  order: number
  type: ViewType
  name: string
  icon?: string | null
  emoji?: string | null
  color?: string | null
  isEditable?: boolean
  editing?: boolean
  display?: unknown
  definition: ViewDefinition
  viewOptions: ViewOptions
  createdAt?: string
  updatedAt?: string
}

/** A setting of a vault that stays on this device. */
export interface LocalConfig {
  id: string
  [field: string]: unknown
}

/**
 * Why nothing is saved: the browser has closed the databases; a newer version of velnor has taken them over while this
 * one ran; it had done so before the start, so that this one cannot even read them; the disk is full; or the browser
 * refuses to write for a reason that it does not tell.
 */
export type StorageTrouble = 'closed' | 'outdated' | 'newer' | 'full' | 'refused'
