import { isToday } from 'date-fns'
import type { AppServices } from '@/services'
import { failureTexts } from '@/shared/assistant/failureTexts'
import { AssistantOperation, ServiceKey } from '@/shared/constants'
import { isVaultBeingRead, useAppSettingsStore, useVaultSettingsStore, useVaultStore } from '@/store'
import type { TrackingActionSource } from '@/tracking'

/** Requests to the assistant, and the count of those of the day. */
export class AssistantUtils {
  constructor(private readonly services: AppServices) {}

  get usage(): number {
    return useAppSettingsStore().assistantOptions.usage
  }

  get lastUsageDate(): Date {
    return useAppSettingsStore().assistantOptions.lastUsageDate
  }

  get assistantEnabled(): boolean {
    return useVaultSettingsStore().assistantOptions.assistantEnabled
  }

  get allowAssistantUsage(): boolean {
    return Boolean(this.services.entities.assistant.activeIntegration)
  }

  incrementAssistantUsage(): Promise<void> {
    return this.updateUsage(this.usage + 1)
  }

  /** The first request of a day starts the count anew. */
  async updateUsage(usage: number): Promise<void> {
    const settings = useAppSettingsStore()
    const isFirstOfDay = !isToday(this.lastUsageDate)
    if (isFirstOfDay) await settings.resetAssistantUsage()
    await settings.updateAssistantOptions({ usage: isFirstOfDay ? 1 : usage })
  }

  /**
   * The text of a diagram, or "Not possible". Empty when the request failed, which the user has been told, or when
   * nobody waits any more.
   */
  async generateMermaid(
    message: string,
    source: TrackingActionSource = 'Bubble Menu',
    signal?: AbortSignal,
  ): Promise<string> {
    const { serviceRegistry, tracking } = this.services
    const request = { vaultId: this.vaultId, chatId: crypto.randomUUID(), message }
    signal?.addEventListener('abort', () => this.cancel(request.chatId))
    const messages = await serviceRegistry
      .invoke(ServiceKey.ASSISTANT, AssistantOperation.GENERATE_MERMAID, {
        ...request,
        callerContext: 'utils/assistant generateMermaid',
      })
      .catch(() => this.cancel(request.chatId))
    const { content, failure } = messages?.at(-1) ?? { content: '', failure: failureTexts.stalled }
    if (failure) this.showFailure(failure)
    const sourceMeta = !content || content.includes('Not possible') ? 'Fail' : 'Success'
    tracking.trackEventV2('Assistant', { action: 'Generate Mermaid', source, sourceMeta })
    return content
  }

  /** The summary arrives through the events of the chat. */
  generateSummary(message: string, chatId: string): void {
    const request = { vaultId: this.vaultId, chatId, message }
    this.services.serviceRegistry.emit(ServiceKey.ASSISTANT, AssistantOperation.GENERATE_SUMMARY, request)
  }

  /** The answer arrives through the events of the chat. */
  askAssistant(message: string, vaultId: string, chatId: string): void {
    const request = { vaultId, chatId, message, isReading: isVaultBeingRead() }
    this.services.serviceRegistry.emit(ServiceKey.ASSISTANT, AssistantOperation.ASK_ASSISTANT, request)
  }

  /** Nobody waits for the answer any more. */
  cancel(chatId: string): void {
    this.services.serviceRegistry.emit(ServiceKey.ASSISTANT, AssistantOperation.CANCEL, { chatId })
  }

  showFailure(displayText: string): void {
    this.services.utils.showErrorNotification(displayText)
  }

  private get vaultId(): string {
    return useVaultStore().activeVaultId ?? ''
  }
}
