import type { AssistantIndex } from '../../constants'
import type { Request } from '../requests'

interface Indexed {
  vaultId: string
  index: AssistantIndex
  entity: { id: string; vaultId?: string }
}

/** The assistant service starts with the bus alone; its other operations join this table with what they do. */
export interface AssistantRequests {
  'assistant vector index': Request<Indexed, void>
  'assistant vector remove': Request<Indexed, void>
}
