import type { CommsFunctions } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'

export interface CloudContext extends CommsFunctions {
  $config: RuntimeConfig
}
