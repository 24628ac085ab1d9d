import type { AppServices } from '@/services'
import { findActiveAccess } from '@/shared/assistant/findActiveAccess'
import type { AssistantAccess } from '@/shared/bus/requests/assistant'
import { AssistantOperation, IntegrationType, ServiceKey } from '@/shared/constants'
import type { Integration } from '@/shared/records'
import { useIntegrationStore, useVaultStore } from '@/store'

export type AssistantIntegration = Integration & { data?: Partial<AssistantAccess> }

/** The records that say how the open vault's assistant reaches the chat service. */
export class AssistantEntityService {
  constructor(private readonly context: AppServices) {}

  list(): AssistantIntegration[] {
    return useIntegrationStore().byType(IntegrationType.AI_ASSISTANT)
  }

  get activeIntegration(): AssistantIntegration | null {
    return findActiveAccess(this.list()) ?? null
  }

  createIntegration(data: AssistantAccess): AssistantIntegration {
    const now = new Date().toISOString()
    const vaultId = useVaultStore().activeVaultId ?? ''
    return {
      id: crypto.randomUUID(),
      type: IntegrationType.AI_ASSISTANT,
      vaultId,
      data,
      createdAt: now,
      updatedAt: now,
    }
  }

  saveToStore(integration: Integration): Promise<void> {
    return useIntegrationStore().save(integration)
  }

  /**
   * A save keeps the fields that it does not name. So without a new key `apiKey` becomes null, or the old key would
   * stay.
   */
  async updateIntegration(access: AssistantAccess): Promise<void> {
    const data = { apiKey: null, ...access }
    // Two devices may each have made a record.
    const integrations = this.list().length > 0 ? this.list() : [this.createIntegration(data)]
    await Promise.all(integrations.map(integration => this.saveToStore({ ...integration, data })))
  }

  delete(id: string): Promise<void> {
    return useIntegrationStore().delete({ id })
  }

  /** The ids of the records that the chat has found last. */
  getToolContext(chatId: string): Promise<string[] | null> {
    return this.context.serviceRegistry.invoke(ServiceKey.ASSISTANT, AssistantOperation.GET_TOOL_CONTEXT, { chatId })
  }
}
