import type { RuntimeConfig } from '../../config'
import type { Request } from '../requests'

/** The converters between page HTML and markdown. */
export interface UtilsRequests {
  'utils initialize': Request<{ context: { config: RuntimeConfig } }, unknown>
  'generic emit': Request<{ event: string; payload?: unknown }, unknown>
}
