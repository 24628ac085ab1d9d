import { inject, shallowReactive, type Ref } from 'vue'
import { useServices } from '@/services'
import type { LinearViewDefinition } from '@/shared/linear'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'

export type LinearTabData = {
  /** The id of the view that is shown. */
  activeTab?: string
  /** The collapsed groups of each view, by its id. */
  collapsedGroups?: Record<string, string[]>
  /** The working copy of the view that is being edited. */
  editingView?: LinearViewDefinition
  searchOpen?: boolean
  searchTerm?: string
  /** Issues for a view that is being edited are being fetched. */
  loading?: boolean
}

/** The ids of views that are being reloaded. */
const reloading = shallowReactive(new Set<string>())

/** The data of the Linear tab around a component, and what can be done with its views. */
export function useLinearTab() {
  const { linear } = useServices().entities
  const data = inject(TabInjectionKeys.TAB_DATA) as Readonly<Ref<LinearTabData>>
  const update: (changes: LinearTabData) => void = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  function editView(view: LinearViewDefinition): void {
    update({ activeTab: view.id, editingView: view })
  }

  async function createView(): Promise<void> {
    const view = await linear.createNewView()
    if (view) editView(view)
  }

  /** If the tab shows the view, it first turns to the one before it. */
  async function deleteView({ id }: LinearViewDefinition): Promise<void> {
    const views = linear.getIntegrationViews()
    if (data.value.editingView?.id === id) update({ editingView: undefined })
    if (data.value.activeTab === id) update({ activeTab: views[views.findIndex(view => view.id === id) - 1]?.id })
    await linear.deleteView(id)
  }

  async function reloadView({ id }: LinearViewDefinition): Promise<void> {
    reloading.add(id)
    await linear.reloadView(id)
    reloading.delete(id)
  }

  /** What the menu of a view reports. */
  function menuListeners(view: LinearViewDefinition) {
    return { edit: () => editView(view), reload: () => reloadView(view), delete: () => deleteView(view) }
  }

  return { data, update, reloading, editView, createView, deleteView, menuListeners }
}
