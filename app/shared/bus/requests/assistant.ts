import type { RuntimeConfig } from '../../config'
import type { AssistantIndex } from '../../constants'
import type { Request } from '../requests'

/** The `data` of an integration of the type "ai_assistant": one way to reach the chat service. */
export type AssistantAccess = {
  /** Through the backend, or with the person's own key. */
  type: 'default' | 'custom'
  isActive: boolean
  apiKey?: string | null
}

/**
 * What a run tells the window, under "assistant-ask-emit-" or "assistant-summary-emit-" and the id of its chat. An answer
 * comes in pieces of markdown; a summary comes whole, in the stored form of a page, or not at all.
 */
export type AssistantMessage =
  /** The model did not get the ids of the records in the content. */
  | { type: 'tool'; content: { toolName: string; content: string; ids: string[] } }
  | { type: 'content'; content: string }
  /** Always the last one. The failure is a sentence for the user. */
  | { type: 'end'; content: { failure?: string } }

/** A record as the model gets to read it. It learns no ids. */
export interface ToolContentItem {
  title: string
  source: 'velnor' | 'jira' | 'github' | 'linear'
  /** "page", "My Day", "issue" or "pull_request". */
  type: string
  [detail: string]: unknown
}

export interface ChatMessage {
  role: string
  content: string
  /** Why the answer is empty. */
  failure?: string
}

export interface RunRequest {
  vaultId: string
  chatId: string
  message: string
  /** The window is still reading the vault, and not everything can be found yet. */
  isReading?: boolean
}

interface Indexed {
  vaultId: string
  index: AssistantIndex
  entity: { id: string; vaultId?: string }
}

export interface AssistantRequests {
  'assistant initialize': Request<{ config: RuntimeConfig }, void>
  'assistant ask assistant': Request<RunRequest, void>
  'assistant generate summary': Request<RunRequest, void>
  /** The last message holds the diagram, or "Not possible". */
  'assistant generate mermaid': Request<RunRequest, ChatMessage[]>
  /** The ids of the records in the chat's last tool result, in their order. */
  'assistant get tool context': Request<{ chatId: string }, string[] | null>
  'assistant cancel': Request<{ chatId: string }, void>
  'assistant vector index': Request<Indexed, void>
  'assistant vector remove': Request<Indexed, void>
}
