import { parseId, type ChosenJiraProject, type JiraProject } from '@/shared/jira'
import { isRefusal, JiraFailure } from './JiraAccess'
import type { JiraController } from './JiraController'

/** Chosen projects that are gone, or that the account may no longer see. They must not hold up the others. */
export class ClosedProjects {
  /** Their keys, by id. */
  private readonly found = new Map<string, string>()
  private open?: Promise<JiraProject[]>

  constructor(private readonly controller: JiraController) {}

  /** Does the work, unless the project is closed. When it is open again, a new first load brings what was missed. */
  async unlessClosed(project: ChosenJiraProject, work: () => Promise<void>): Promise<void> {
    if (this.found.has(project.id)) return
    try {
      await work()
    } catch (error) {
      if (!isRefusal(error) || (await this.isOpen(project))) throw error
      this.found.set(project.id, project.key)
      await this.controller.stored.beginLoads([project.id])
    }
  }

  /** Fails if some projects are closed. Called last, when all others are up to date. */
  tell(): void {
    const keys = [...this.found.values()].sort()
    if (keys.length > 0) throw new JiraFailure(`Jira gives no access to ${keys.join(', ')}.`)
  }

  private async isOpen({ id }: ChosenJiraProject): Promise<boolean> {
    const open = await (this.open ??= this.controller.getProjects())
    return open.some(project => project.id === parseId(id).entityId)
  }
}
