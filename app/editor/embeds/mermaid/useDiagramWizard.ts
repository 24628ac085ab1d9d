import { onScopeDispose, ref, type Ref } from 'vue'
import { useServices } from '@/services'
import { toGeneratedText } from './diagramText'
import MermaidWizardDropdown from './MermaidWizardDropdown.vue'

/** Lets the assistant write the text of a diagram from a description. */
export function useDiagramWizard(text: Ref<string>) {
  const { dropdown, utils } = useServices()
  const generatingMermaid = ref(false)
  const mermaidWizardOpen = ref(false)
  const closing = new AbortController()
  onScopeDispose(() => closing.abort())

  function generateMermaidFromText({ currentTarget }: MouseEvent): void {
    if (!utils.assistant.assistantEnabled) return utils.navigation.openSettings('assistant', 'Mermaid Modal')
    mermaidWizardOpen.value = true
    dropdown.show({
      parent: currentTarget as Element,
      component: MermaidWizardDropdown,
      positionOptions: { placement: 'bottom-end' },
      on: { generate },
      onClose: () => (mermaidWizardOpen.value = false),
    })
  }

  async function generate(prompt: string): Promise<void> {
    if (!utils.assistant.allowAssistantUsage) return
    generatingMermaid.value = true
    void utils.assistant.incrementAssistantUsage()
    try {
      const answer = await utils.assistant.generateMermaid(prompt, 'Mermaid Modal', closing.signal)
      if (answer.includes('Not possible')) utils.showMiscNotification('Invalid input. Could not generate chart.')
      else if (answer) text.value = toGeneratedText(prompt, answer)
    } catch (error) {
      console.error('The assistant wrote no diagram', error)
    } finally {
      generatingMermaid.value = false
    }
  }

  return { generatingMermaid, mermaidWizardOpen, generateMermaidFromText }
}
