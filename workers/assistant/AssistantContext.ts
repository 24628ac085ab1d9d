import type { CommsFunctions } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'

/** What runs and tools may ask of the worker that they belong to. */
export interface AssistantContext extends Pick<CommsFunctions, 'emit' | 'invoke'> {
  config: Pick<RuntimeConfig, 'baseUrl' | 'chatService'>
  /** The vault was still being read when the question was asked. */
  isReading: boolean
  /** How many milliseconds the chat service may be silent. */
  patience: number
}
