import { isEqual, omit } from 'lodash-es'
import { filterIssuesByView, type LinearViewFilter } from '@/shared/linear'
import type { Integration, IntegrationData } from '@/shared/records'
import type { WorkerContext } from '../../context'

interface ChosenView {
  id: string
  teamId?: string
  filters?: LinearViewFilter[]
}

/** Issues that are looked at together: an account can have tens of thousands. */
const PAGE_SIZE = 100

/** Loads a newly connected account first. With it come its teams and views, which are loaded next. */
export async function prepareLinear(context: WorkerContext, integration: Integration): Promise<void> {
  await context.invoke('integrations', 'linear initialize integration', { integration })
  const [teams, views] = [readTeams(integration), readViews(integration)]
  if (teams.length === 0) return
  context.emit('integrations', 'linear prepare team data', { integration, teams })
  if (views.length > 0) context.emit('integrations', 'linear load views issues', { integration, views })
}

/** Loads what new teams and views show, and drops what nobody shows any more. */
export async function followLinear(
  context: WorkerContext,
  vaultId: string,
  integration: Integration,
  old: Integration,
): Promise<void> {
  const [teams, oldTeams] = [readTeams(integration), readTeams(old)]
  const added = teams.filter(team => !oldTeams.includes(team))
  const removed = oldTeams.filter(team => !teams.includes(team))
  if (added.length > 0) context.emit('integrations', 'linear prepare team data', { integration, teams: added })
  if (removed.length > 0) await removeTeamsData(context, vaultId, integration, removed)

  const [views, oldViews] = [readViews(integration), readViews(old)]
  const hasChanged = (view: ChosenView) =>
    !isEqual(conditionsOf(view), conditionsOf(oldViews.find(({ id }) => id === view.id)))
  const showsAddedTeam = ({ teamId }: ChosenView) => (teamId ? added.includes(teamId) : added.length > 0)
  if (oldViews.some(({ id }) => !views.some(view => view.id === id))) {
    await clearIssues(context, vaultId, integration, views)
  }
  const toLoad = views.filter(view => hasChanged(view) || showsAddedTeam(view))
  if (toLoad.length > 0) context.emit('integrations', 'linear load views issues', { integration, views: toLoad })
}

/** Deletes issues that no view shows any more, except those that were clipped into a page. */
async function clearIssues(
  { $deviceService }: WorkerContext,
  vaultId: string,
  { id: integrationId }: Integration,
  views: ChosenView[],
): Promise<void> {
  const { Documents: documents, IntegrationsDataIndexedDB: items } = $deviceService
  const clips = new Set<string | null | undefined>()
  for await (const pages of documents.listPaginated(vaultId)) for (const { clip } of pages) clips.add(clip)
  const isIssue = (item: IntegrationData) => item.integrationId === integrationId && item.id.startsWith('linear_BIssue')
  for await (const issues of items.listPaginated(vaultId, null, PAGE_SIZE, isIssue)) {
    const shown = new Set(views.flatMap(view => filterIssuesByView(issues, view)))
    const rest = issues.filter(issue => !shown.has(issue) && !clips.has(issue.id))
    if (rest.length > 0) await items.deleteBulk(vaultId, rest)
  }
}

/** An item of a team names it in its id: the kind, the organisation, the team and the item's own id, joined by "/". */
async function removeTeamsData(
  { $deviceService }: WorkerContext,
  vaultId: string,
  { id: integrationId }: Integration,
  teams: string[],
): Promise<void> {
  const teamIds = new Set(teams.map(team => team.split('/').at(-1)))
  const isOfTeam = (item: IntegrationData) => {
    const segments = item.id.split('/')
    return item.integrationId === integrationId && segments.length === 4 && teamIds.has(segments[2])
  }
  const { IntegrationsDataIndexedDB: items } = $deviceService
  await items.deleteBulk(vaultId, await items.list(vaultId, undefined, isOfTeam))
}

/** The parts of a view that decide which issues it shows. Another name or order brings no others. */
function conditionsOf(view?: ChosenView): object {
  return omit(view, 'name', 'displayProperties', 'groupBy', 'sortBy', 'sortDirection')
}

function readTeams({ data }: Integration): string[] {
  return (data?.teams as string[] | null | undefined) ?? []
}

function readViews({ data }: Integration): ChosenView[] {
  return (data?.views as ChosenView[] | null | undefined) ?? []
}
