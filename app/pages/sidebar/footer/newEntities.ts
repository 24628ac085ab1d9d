import type { AppServices } from '@/services'
import { FolderType, TabType } from '@/shared/constants'
import { RENAME_ENTRY } from '@/store'

const SOURCE = 'Sidebar Footer'

/** Folders, projects and views are made empty and then named in their place. */
export async function newFolder({ entities, events, tracking }: AppServices): Promise<void> {
  const active = entities.folder.getActiveFolder()
  const parent = active?.type === FolderType.FOLDER ? active : null
  const entityId = await entities.folder.newFolder({ parentId: parent?.id ?? null })
  if (parent) await entities.folder.unfold(parent)
  events.emit(RENAME_ENTRY, entityId)
  tracking.trackEventV2('Folder', { action: 'Create', source: SOURCE, entityId })
}

export async function newProject({ entities, tabs, tracking }: AppServices): Promise<void> {
  const entityId = await entities.project.newProject()
  await tabs.openTab(tabs.createNewTabObject(entityId, TabType.PROJECT, { editingProject: true }))
  tracking.trackEventV2('Project', { action: 'Create', source: SOURCE, entityId })
}

export async function newView({ entities, tabs, tracking }: AppServices): Promise<void> {
  const entityId = await entities.view.newView()
  await tabs.openTab(tabs.createNewTabObject(entityId, TabType.VIEW))
  tracking.trackEventV2('Custom View', { action: 'Create', source: SOURCE, entityId })
}
