import type { CommsFunctions } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'

export interface IntegrationContext extends CommsFunctions {
  $config: RuntimeConfig
}
