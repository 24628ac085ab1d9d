import { computed } from 'vue'
import { useServices } from '@/services'
import { useVaultSettingsStore } from '@/store'
import type { TrackingAction } from '@/tracking'
import ChatGPTTokenModal from './ChatGPTTokenModal.vue'

export function useAssistantSettings() {
  const { entities, modalStack, tracking, utils } = useServices()
  const { assistant } = entities
  const track = (action: TrackingAction) => tracking.trackEventV2('Assistant', { action })

  /** Each device has its own switch. The record is for all of them, and holds the person's key. */
  async function updateEnableAssistant(assistantEnabled: boolean): Promise<void> {
    track(assistantEnabled ? 'Enable' : 'Disable')
    if (assistantEnabled && !assistant.activeIntegration) {
      await assistant.saveToStore(assistant.createIntegration({ type: 'default', isActive: true }))
    }
    await useVaultSettingsStore().updateAssistantOptions({ assistantEnabled })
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
