import type { AssistantContext } from '../AssistantContext'
import type { AssistantHistoryStore } from '../AssistantHistoryStore'
import { AssistantToolRegistry } from '../tools/AssistantToolRegistry'
import { createPageTool } from '../tools/createPageTool'
import { relevantContentTool } from '../tools/relevantContentTool'
import { createPageDefinition, relevantContentDefinition } from '../tools/toolDefinitions'
import { cleanText, readDiagram } from '../withoutOutsideContent'
import { AssistantConversation, type Emitter, type RunParts } from './AssistantConversation'
import { AskPrompts, MermaidPrompts, SummaryPrompts } from './prompts'

export type RunKind = 'ask' | 'summary' | 'mermaid'

export function createAssistantRun(
  context: AssistantContext,
  kind: RunKind,
  history: AssistantHistoryStore,
): AssistantConversation {
  const tools = new AssistantToolRegistry()
  if (kind === 'ask') {
    tools.registerTool(relevantContentTool(context), relevantContentDefinition)
    tools.registerTool(createPageTool(context), createPageDefinition)
  }
  const emitAs =
    (name: 'ask' | 'summary'): Emitter =>
    (chatId, data) =>
      context.emit('appEvents', 'emit', { event: `assistant-${name}-emit-${chatId}`, data })
  const parts: Record<RunKind, RunParts> = {
    ask: { tools, prompts: AskPrompts, emit: emitAs('ask'), tellsFailure: true },
    summary: { tools, prompts: SummaryPrompts, emit: emitAs('summary'), clean: cleanText },
    mermaid: { tools, prompts: MermaidPrompts, emit: () => {}, clean: readDiagram },
  }
  return new AssistantConversation(context, history, parts[kind])
}
