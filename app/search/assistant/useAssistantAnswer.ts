import { uniqBy } from 'lodash-es'
import { onScopeDispose, shallowRef } from 'vue'
import { useServices } from '@/services'
import { failureTexts } from '@/shared/assistant/failureTexts'
import type { AssistantMessage, ToolContentItem } from '@/shared/bus/requests/assistant'
import { SearchIndex } from '@/shared/constants'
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
  const { events, tracking, utils } = useServices()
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
    const stopListening = events.on(`assistant-ask-emit-${chatId}`, message => handleMessage(question, message))
    const question: Question = { query, chatId, vaultId, isStreamingContent: false, stopListening }
    current = question
    isAssistantRunning.value = true
    void utils.assistant.incrementAssistantUsage()
    utils.assistant.askAssistant(query, vaultId, chatId)
  }

  function handleMessage(question: Question, { type, content }: AssistantMessage): void {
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
    } else if (content.toolName === 'get_relevant_content') showSources(question, content.content, content.ids)
    else if (content.toolName === 'create_page') showCreatedPage(question, content.content)
  }

  /** The answer can be made from what several look-ups have found, and mostly is from the last. */
  function showSources(question: Question, response: string, ids: string[]): void {
    const { content: items } = JSON.parse(response) as { content: ToolContentItem[] }
    results.value = uniqBy([...sourceRows(items, ids, question.vaultId), ...results.value], 'id')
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
