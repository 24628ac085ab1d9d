import type { ChatCompletionMessageParam } from 'openai/resources'

/** What was said in each chat, and which records it has found. Both last as long as the worker. */
export class AssistantHistoryStore {
  private readonly history = new Map<string, Map<string, ChatCompletionMessageParam[]>>()
  private readonly toolContext = new Map<string, string[]>()

  retrieveHistory(vaultId: string, chatId: string): ChatCompletionMessageParam[] {
    return this.history.get(vaultId)?.get(chatId) ?? []
  }

  addToHistory(vaultId: string, chatId: string, message: ChatCompletionMessageParam): void {
    const chats = this.history.get(vaultId) ?? new Map<string, ChatCompletionMessageParam[]>()
    this.history.set(vaultId, chats.set(chatId, [...this.retrieveHistory(vaultId, chatId), message]))
  }

  addToContext(chatId: string, ids: string[]): void {
    this.toolContext.set(chatId, ids)
  }

  retrieveToolContext(chatId: string): string[] | undefined {
    return this.toolContext.get(chatId)
  }
}
