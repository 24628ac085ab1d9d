import { enabledProjects, type ChosenJiraProject } from '@/shared/jira'
import { ClosedProjects } from './ClosedProjects'
import { IssueRetrieval } from './IssueRetrieval'
import type { JiraController } from './JiraController'

/** Loads what has changed in these projects, and then does the first loads that are not finished. */
export async function loadProjects(controller: JiraController, changed: ChosenJiraProject[]): Promise<void> {
  const integration = await controller.stored.read()
  const owed = (await controller.stored.readLoads()).updateProgress
  const projects = enabledProjects(integration).filter(
    ({ id }) => owed?.[id] || changed.some(project => project.id === id),
  )
  if (projects.length === 0 && !owed) return

  const closed = new ClosedProjects(controller)
  // Issues are listed by their status, so without the statuses no load counts as done. The people may come later.
  const goOn = (error: unknown) => console.warn('The people of a project were not read', error)
  await Promise.all(
    projects.flatMap(project => [
      closed.unlessClosed(project, () => controller.loadStatuses(project)),
      controller.loadUsers(project).catch(goOn),
    ]),
  )
  const retrieval = new IssueRetrieval(controller, await controller.getMyself(), closed)
  if (changed.length > 0) await retrieval.retrieveChanges(changed)
  await retrieval.finishFirstLoads()
  closed.tell()
}
