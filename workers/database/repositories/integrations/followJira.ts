import { TOLD_TO_ALL, type Integration, type IntegrationData } from '@/shared/records'
import type { WorkerContext } from '../../context'

/** A project that the account can see; its issues are loaded while `syncEnabled`. */
interface ChosenProject {
  /** "jira_AProject", the site and the project, joined by "/". */
  id: string
  syncEnabled?: boolean
}

/**
 * The kinds of items that belong to one project. Others, such as priorities, can have the same numbers as ids, and must
 * not be deleted with a project.
 */
const kindsOfProject = ['jira_BIssue', 'jira_AStatus', 'jira_AUser']

/** Loads the projects that were chosen and drops what belongs to those that no longer are. */
export async function followJira(
  context: WorkerContext,
  vaultId: string,
  config: Integration,
  old: Integration,
): Promise<void> {
  const projects = readProjects(config)
  await copyFlags(context, vaultId, projects)

  const enabled = projects.filter(({ syncEnabled }) => syncEnabled)
  const oldEnabled = readProjects(old).filter(({ syncEnabled }) => syncEnabled)
  const added = enabled.filter(({ id }) => !oldEnabled.some(project => project.id === id))
  const removed = oldEnabled.filter(({ id }) => !enabled.some(project => project.id === id))
  if (added.length > 0) {
    context.emit('integrations', 'jira integration initialize', { projects: added, config, initial: true })
  }
  if (removed.length > 0) await removeItems(context, vaultId, config, removed)
}

/** The window reads from the project's own record whether it is chosen, so the choice is copied there. */
async function copyFlags({ $deviceService }: WorkerContext, vaultId: string, projects: ChosenProject[]): Promise<void> {
  const flags = new Map(projects.map(({ id, syncEnabled }) => [id, syncEnabled]))
  const { IntegrationsDataIndexedDB: items } = $deviceService
  const records = await items.listByIds(vaultId, [...flags.keys()])
  const changed = records.flatMap(({ id, syncEnabled }) => {
    const flag = flags.get(id) ?? syncEnabled
    return flag === syncEnabled ? [] : { id, syncEnabled: flag }
  })
  if (changed.length > 0) await items.saveBulk(vaultId, changed, { clientId: TOLD_TO_ALL })
}

async function removeItems(
  { $deviceService }: WorkerContext,
  vaultId: string,
  { id: integrationId }: Integration,
  projects: ChosenProject[],
): Promise<void> {
  const projectIds = new Set(projects.map(({ id }) => projectOf(id)))
  const isOfProject = (item: IntegrationData) => {
    const { project } = (item.properties ?? {}) as { project?: string }
    const isOfKind = kindsOfProject.some(kind => item.id.startsWith(`${kind}/`))
    return item.integrationId === integrationId && isOfKind && projectIds.has(projectOf(project ?? item.id))
  }
  const { IntegrationsDataIndexedDB: items } = $deviceService
  await items.deleteBulk(vaultId, await items.list(vaultId, undefined, isOfProject))
}

function projectOf(id: string): string | undefined {
  return id.split('/')[2]
}

function readProjects({ data }: Integration): ChosenProject[] {
  return (data?.projects as ChosenProject[] | null | undefined) ?? []
}
