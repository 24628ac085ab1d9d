import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { useFolderStore, useSidebarStore, type SidebarNode } from '@/store'
import { storePlace } from '../tree/moveInTree'

/** A page or folder that is let go over a project's entry comes last in the project, unless the project lies in it. */
export async function dropInProject(
  services: AppServices,
  { id, type }: Pick<SidebarNode, 'id' | 'type'>,
  projectId: string,
): Promise<void> {
  const around = useFolderStore().folderParents(projectId)
  if ([projectId, ...around.map(folder => folder.id)].includes(id)) return
  await storePlace({ id, type, order: useSidebarStore().nextOrder(projectId), parentId: projectId })

  const { tabs, tracking, utils } = services
  utils.showMiscNotification(`${type === 'document' ? 'Page' : 'Pages'} moved to Project`, {
    actionText: 'Open Project',
    action: 'redirect',
    callback: () => {
      void tabs.openTab(tabs.createNewTabObject(projectId, TabType.PROJECT))
      tracking.trackEventV2('Project', { action: 'Open', source: 'Notification' })
    },
  })
}
