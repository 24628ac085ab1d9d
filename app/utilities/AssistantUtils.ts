import { isToday } from 'date-fns'
import type { AppServices } from '@/services'
import { AssistantOperation, ServiceKey } from '@/shared/constants'
import { useAppSettingsStore, useVaultSettingsStore, useVaultStore } from '@/store'
import type { TrackingActionSource } from '@/tracking'

interface ChatMessage {
  content: string
}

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
    return Boolean(this.services.entities.assistant?.activeIntegration)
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

  /** The text of a diagram, or why there is none. */
  async generateMermaid(message: string, source: TrackingActionSource = 'Bubble Menu'): Promise<string> {
    const { serviceRegistry, tracking } = this.services
    const messages = (await serviceRegistry.forward(ServiceKey.ASSISTANT, AssistantOperation.GENERATE_MERMAID, {
      vaultId: useVaultStore().activeVaultId,
      chatId: crypto.randomUUID(),
      message,
      callerContext: 'utils/assistant generateMermaid',
    })) as ChatMessage[] | null
    const content = messages?.at(-1)?.content ?? ''
    const sourceMeta = !content || content.includes('Not possible') ? 'Fail' : 'Success'
    tracking.trackEventV2('Assistant', { action: 'Generate Mermaid', source, sourceMeta })
    return content
  }

  /** The summary arrives through the events of the chat. */
  generateSummary(message: string, chatId: string): void {
    this.emit(AssistantOperation.GENERATE_SUMMARY, { vaultId: useVaultStore().activeVaultId, chatId, message })
  }

  /** The answer arrives through the events of the chat. */
  askAssistant(message: string, vaultId: string, chatId: string): void {
    this.emit(AssistantOperation.ASK_ASSISTANT, { message, vaultId, chatId })
  }

  private emit(operation: AssistantOperation, payload: unknown): void {
    this.services.serviceRegistry.service(ServiceKey.ASSISTANT)?.execute(operation, payload, false)
  }
}
