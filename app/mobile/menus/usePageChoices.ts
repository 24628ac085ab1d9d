import { useServices } from '@/services'
import type { PageStatus } from '@/shared/constants'
import { extractDate } from '@/shared/dates'
import { compareNames } from '@/shared/names/compareNames'
import { useDocumentStore } from '@/store'
import type { TrackingAction } from '@/tracking'
import { InterfaceContentFileAlternate, InterfaceDashboardLayoutSquare, InterfaceFolder } from '@/ui/icons'
import DropdownPane from '../sheets/DropdownPane.vue'
import { useNativeShell } from '../shell/useNativeShell'
import MobilePageStatus from './MobilePageStatus.vue'

/** Lets the person choose the day, status and folder of a page, in its menu and under its title. */
export function usePageChoices(id: string) {
  const { entities, pane, tracking, utils } = useServices()
  const { pickDate } = useNativeShell()
  const documents = useDocumentStore()

  const track = (action: TrackingAction) => tracking.trackEventV2('Page', { action, source: 'Mobile Dropdown' })

  async function makeRoom(): Promise<void> {
    await pane.hide()
    await utils.mobile.closeKeyboard()
  }

  async function chooseDate(): Promise<void> {
    await makeRoom()
    const day = await pickDate('date', extractDate(documents.byId(id)?.start))
    const page = documents.byId(id)
    if (!day || !page) return
    await utils.page.schedulePage(page, day)
    track('Set Date')
  }

  async function chooseStatus(): Promise<void> {
    await makeRoom()
    const select = (status: PageStatus | null) => {
      entities.page.changeStatus({ id }, status)
      void pane.hide()
      track('Set Status')
    }
    pane.show({
      component: MobilePageStatus,
      type: 'dropdown',
      bind: { selectedStatus: documents.byId(id)?.pageStatus },
      on: { select },
    })
  }

  async function chooseFolder(): Promise<void> {
    await makeRoom()
    const select = (projectId: string | null) => {
      void documents.update({ id, projectId, archived: false })
      void pane.hide()
      track('Move To')
    }
    const bind = { title: 'Move to', options: places(), value: documents.byId(id)?.projectId ?? null }
    pane.show({ component: DropdownPane, type: 'dropdown', bind, on: { select } })
  }

  function places() {
    const { folder, project } = entities
    const pathOf = (folderId: string) =>
      [folder.getBreadcrumbs(folderId), folder.getName(folderId)].filter(Boolean).join('/')
    const folders = folder
      .getFolders()
      .map(({ id, icon }) => ({ id, label: pathOf(id), icon: icon || InterfaceFolder }))
    return [
      { id: null, label: 'No Folder', icon: InterfaceContentFileAlternate },
      ...project
        .getProjects()
        .map(({ id, icon }) => ({ id, label: project.getName(id), icon: icon || InterfaceDashboardLayoutSquare })),
      ...folders.sort((a, b) => compareNames(a.label, b.label)),
    ]
  }

  return { chooseDate, chooseStatus, chooseFolder, track }
}
