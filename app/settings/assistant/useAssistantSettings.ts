import { computed } from 'vue'
import { useServices } from '@/services'
import { useVaultSettingsStore } from '@/store'
import type { TrackingAction } from '@/tracking'
import ChatGPTTokenModal from './ChatGPTTokenModal.vue'

export function useAssistantSettings() {
  const { entities, modalStack, tracking, utils } = useServices()
  const { assistant } = entities
  const track = (action: TrackingAction) => tracking.trackEventV2('Assistant', { action })

  async function updateEnableAssistant(assistantEnabled: boolean): Promise<void> {
    await Promise.all([
      assistantEnabled ? setupRemoteModel() : clearAssistantIntegrations(),
      useVaultSettingsStore().updateAssistantOptions({ assistantEnabled }),
    ])
  }

  /** Where another device has switched it on already, its record and its key serve here too. */
  async function setupRemoteModel(): Promise<void> {
    track('Enable')
    if (assistant.activeIntegration) return
    await assistant.saveToStore(assistant.createIntegration({ type: 'default', isActive: true }))
  }

  async function clearAssistantIntegrations(): Promise<void> {
    track('Disable')
    await Promise.all(assistant.list().map(({ id }) => assistant.delete(id)))
  }

  async function revertToDefaultIntegration(): Promise<void> {
    track('Remove API Key')
    await assistant.updateIntegration({ type: 'default', isActive: true })
  }

  async function onCustomTokenAdded(apiKey: string): Promise<void> {
    track('Add API Key')
    try {
      await assistant.updateIntegration({ type: 'custom', apiKey, isActive: true })
      utils.showMiscNotification('OpenAI API key added.')
    } catch (error) {
      console.error('The API key could not be saved', error)
      utils.assistant.showFailure('Error adding OpenAI API key.')
    }
  }

  function openCustomTokenModal(): void {
    void modalStack.show({ component: ChatGPTTokenModal, on: { save: onCustomTokenAdded } })
  }

  return {
    activeModel: computed(() => assistant.activeIntegration?.data),
    hasCustomToken: computed(() => assistant.list().some(({ data }) => data?.type === 'custom')),
    updateEnableAssistant,
    revertToDefaultIntegration,
    openCustomTokenModal,
  }
}
