import { nextTick } from 'vue'
import { useServices } from '@/services'

/**
 * For the functions of a component that take the focus away, such as closing the search: unless a dialog is open,
 * the focus goes back to the page of the active tab first.
 */
export function RefocusSidebarDocument() {
  const { events, modalStack, utils } = useServices()
  return <Parameters extends unknown[]>(method: (...parameters: Parameters) => unknown) =>
    (...parameters: Parameters): void => {
      void nextTick(() => {
        const { activeGroupId, activeTabId } = utils.navigation
        if (!modalStack.isOpen()) events.emit(`sidebar:focus-document-${activeGroupId}-${activeTabId}`)
        method(...parameters)
      })
    }
}
