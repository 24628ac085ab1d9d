import { inject, onBeforeUnmount } from 'vue'
import { useServices } from '@/services'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'

interface PanelRequest {
  panel: string
  /** The item that the panel is to show. */
  data?: { id: string } | null
}

/** Asking for the panel that is shown closes it; asking for another one shows that. */
export function usePanelToggle(): void {
  const tabId = inject(TabInjectionKeys.TAB_ID)!
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  const stop = useServices().events.on(`toggle-panel-${tabId}`, ({ panel, data = null }) => {
    const { panelOpen, panelType = 'page', panelData } = tabData.value
    const isShown = panelOpen && panelType === panel && (panelData as PanelRequest['data'])?.id === data?.id
    updateTabData({ panelOpen: !isShown, panelType: panel, panelData: data })
  })
  onBeforeUnmount(stop)
}
