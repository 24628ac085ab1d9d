import { onScopeDispose, shallowRef } from 'vue'
import { useServices } from '@/services'
import { failureTexts } from '@/shared/assistant/failureTexts'
import type { AssistantMessage, ToolContentItem } from '@/shared/bus/requests/assistant'
import { SearchIndex } from '@/shared/constants'
import { createTurns } from '@/shared/timing'
import { useVaultStore } from '@/store'
import type { SearchRow } from '../rows/SearchRow'
import { sourceRows } from './sourceRows'

/** A finished answer. */
export interface XrayResult {
  query: string
  assistantResult: string
  sourceDocuments: SearchRow[]
}

interface Question {
  query: string
  chatId: string
  vaultId: string
  isStreamingContent: boolean
  /** A page that the assistant has made, and was asked to open. */
  pageToOpen?: SearchRow
  stopListening(): void
}

/** The answer to the newest question, as it grows. An older one that is still running is called off. */
export function useAssistantAnswer(
  former: XrayResult | null,
  onEnd: (result: XrayResult, pageToOpen?: SearchRow) => void,
) {
  const { entities, events, tracking, utils } = useServices()
  const assistantResult = shallowRef(former?.assistantResult ?? '')
  const results = shallowRef(former?.sourceDocuments ?? [])
  const isAssistantRunning = shallowRef(false)
  let current: Question | null = null

  function assistantQuery(query: string): void {
    stop()
    tracking.trackEvent('assistant', { action: 'query' })
    results.value = []
    assistantResult.value = utils.assistant.allowAssistantUsage ? 'Searching...' : failureTexts.off
    if (!utils.assistant.allowAssistantUsage) return

    const chatId = crypto.randomUUID()
    const vaultId = useVaultStore().activeVaultId ?? ''
    // One after the other: the rows of a tool wait for their ids, and the end must not overtake them.
    const inTurn = createTurns()
    const stopListening = events.on(`assistant-ask-emit-${chatId}`, message => {
      inTurn(() => handleMessage(question, message)).catch(console.error)
    })
    const question: Question = { query, chatId, vaultId, isStreamingContent: false, stopListening }
    current = question
    isAssistantRunning.value = true
    void utils.assistant.incrementAssistantUsage()
    utils.assistant.askAssistant(query, vaultId, chatId)
  }

  async function handleMessage(question: Question, { type, content }: AssistantMessage): Promise<void> {
    if (question !== current) return
    if (type === 'content') {
      assistantResult.value = (question.isStreamingContent ? assistantResult.value : '') + content
      question.isStreamingContent = true
    } else if (type === 'end') {
      stop()
      onEnd(
        { query: question.query, assistantResult: assistantResult.value, sourceDocuments: results.value },
        question.pageToOpen,
      )
    } else if (content.toolName === 'get_relevant_content') await showSources(question, content.content)
    else if (content.toolName === 'create_page') showCreatedPage(question, content.content)
  }

  async function showSources(question: Question, response: string): Promise<void> {
    const ids = await entities.assistant.getToolContext(question.chatId)
    const { content: items } = JSON.parse(response) as { content: ToolContentItem[] }
    // Ids of another number are those of the next result, which is on its way.
    if (question !== current || ids?.length !== items.length) return
    results.value = sourceRows(items, ids, question.vaultId)
    if (items.length > 0 && !question.isStreamingContent) {
      assistantResult.value = 'Generating response based on relevant context...'
    }
  }

  function showCreatedPage(question: Question, response: string): void {
    const { metadata, content } = JSON.parse(response) as {
      metadata: { open: boolean }
      content: { id: string; title: string }
    }
    const row = { ...content, vaultId: question.vaultId, searchIndexType: SearchIndex.DOCUMENT, isActiveVault: true }
    results.value = [row, ...results.value]
    if (metadata.open) question.pageToOpen = row
  }

  function stop(): void {
    if (!current) return
    current.stopListening()
    utils.assistant.cancel(current.chatId)
    current = null
    isAssistantRunning.value = false
  }

  onScopeDispose(stop)
  return { assistantResult, results, isAssistantRunning, assistantQuery }
}
