import type { RuntimeConfig } from '../../config'
import type { Request } from '../requests'

export interface DatabaseRequests {
  'database initialize': Request<{ payload: { config: RuntimeConfig } }, unknown>
  'database emit': Request<{ event: string; payload?: unknown }, unknown>
}
