import {
  enabledProjects,
  JiraStatusCategory,
  type ChosenJiraProject,
  type JiraSearchPage,
  type JiraUser,
} from '@/shared/jira'
import { timeOfRun } from '../timeOfRun'
import type { ClosedProjects } from './ClosedProjects'
import { isRefusal, JiraFailure } from './JiraAccess'
import type { JiraController } from './JiraController'
import { allIssuesQueryOf, changesQueryOf, loadingStages, queryOf, type LoadingPass } from './loadingPasses'

const PAGE_SIZE = 50
const SMALLEST_PAGE = 5
/** Jira's search learns of a change only after a while. */
const OVERLAP = 5 * 60_000

/** Brings the issues of projects, pass by pass and page by page. */
export class IssueRetrieval {
  private pageSize = PAGE_SIZE

  constructor(
    private readonly controller: JiraController,
    private readonly myself: JiraUser,
    private readonly closed: ClosedProjects,
  ) {}

  /** What changed since the last run began. That time moves on only when nothing was left out. */
  async retrieveChanges(projects: ChosenJiraProject[]): Promise<void> {
    const { stored, access } = this.controller
    const startedAt = access.clock.now()
    const lastRun = timeOfRun((await stored.readLoads()).lastRunTimestamp, startedAt)
    if (!lastRun) return stored.beginLoads(projects.map(({ id }) => id))

    const since = lastRun - OVERLAP
    const { accountId, timeZone } = this.myself
    for (const project of projects) {
      await this.closed.unlessClosed(project, async () => {
        for await (const { issues } of this.pagesOf(project, changesQueryOf(project.key, since, timeZone))) {
          await this.controller.saveIssues(project.id, issues, { since, accountId })
        }
        await this.compare(project)
      })
    }
    const isWhole = enabledProjects(await stored.read()).every(({ id }) => projects.some(project => project.id === id))
    if (isWhole) await stored.updateLoads(() => ({ lastRunTimestamp: startedAt }))
  }

  /** Does the first loads that have not ended, each from where it has come to. */
  async finishFirstLoads(): Promise<void> {
    const { stored, access } = this.controller
    const { updateProgress, lastRunTimestamp } = await stored.readLoads()
    const loads = updateProgress ?? {}
    if (!timeOfRun(lastRunTimestamp, access.clock.now()))
      await stored.updateLoads(() => ({ lastRunTimestamp: access.clock.now() }))
    const projects = enabledProjects(await stored.read()).filter(({ id }) => loads[id])
    for (const id of Object.keys(loads)) if (!projects.some(project => project.id === id)) await stored.endLoad(id)

    for (const stage of loadingStages) {
      for (const project of projects) {
        await this.closed.unlessClosed(project, async () => {
          for (const pass of stage)
            await this.resumePass(project, pass, loads[project.id]?.[pass.name] as string | undefined)
          if (stage !== loadingStages.at(-1)) return
          await this.compare(project)
          await stored.endLoad(project.id)
        })
      }
    }
  }

  /**
   * Goes on below the last issue that was loaded. If that is gone by now, Jira refuses such a search, and the pass
   * begins anew.
   */
  private async resumePass(project: ChosenJiraProject, pass: LoadingPass, belowKey?: string): Promise<void> {
    try {
      await this.loadPass(project, pass, belowKey)
    } catch (error) {
      if (!belowKey || !isRefusal(error)) throw error
      await this.loadPass(project, pass)
    }
  }

  private async loadPass(project: ChosenJiraProject, pass: LoadingPass, belowKey?: string): Promise<void> {
    const jql = queryOf(project.key, pass, { belowKey, timeZone: this.myself.timeZone })
    const progress = {
      status: JiraStatusCategory[pass.category],
      currentUser: pass.assignee === 'currentUser',
      total: 0,
      current: 0,
    }
    for await (const { issues, total = 0 } of this.pagesOf(project, jql, true)) {
      await this.controller.saveIssues(project.id, issues)
      progress.current += issues.length
      progress.total = Math.max(progress.total, total, progress.current)
      await this.controller.stored.saveProgress(project.id, { [pass.name]: issues.at(-1)!.key, loadProgress: progress })
    }
  }

  private async compare(project: ChosenJiraProject): Promise<void> {
    const there = await this.listIds(project)
    await this.controller.stored.updateLoads(({ totals }) => ({ totals: { ...totals, [project.id]: there.size } }))
    await this.controller.followMissing(project.id, there)
  }

  private async listIds({ key }: ChosenJiraProject): Promise<Set<string>> {
    const { access, stored } = this.controller
    const found = new Set<string>()
    let nextPageToken: string | undefined
    do {
      const page = await access.ask(stored, 'jira integration get issue ids', {
        jql: allIssuesQueryOf(key),
        nextPageToken,
      })
      for (const id of page.ids) found.add(id)
      nextPageToken = page.nextPageToken ?? undefined
    } while (nextPageToken)
    return found
  }

  /**
   * The pages that have issues, for as long as the project is chosen. A short or empty page need not be the last one.
   */
  private async *pagesOf({ id }: ChosenJiraProject, jql: string, withTotal = false): AsyncGenerator<JiraSearchPage> {
    let nextPageToken: string | undefined
    do {
      const page = await this.getPage({ jql, nextPageToken, withTotal: withTotal && !nextPageToken })
      if (!enabledProjects(await this.controller.stored.read()).some(project => project.id === id)) return
      if (page.issues.length > 0) yield page
      nextPageToken = page.nextPageToken ?? undefined
    } while (nextPageToken)
  }

  /** A page of issues with long histories can take longer than a request may. */
  private async getPage(asked: { jql: string; nextPageToken?: string; withTotal: boolean }): Promise<JiraSearchPage> {
    const { access, stored } = this.controller
    try {
      return await access.ask(stored, 'jira integration get issues', { ...asked, maxResults: this.pageSize })
    } catch (error) {
      if (error instanceof JiraFailure) throw error
      if (this.pageSize / 2 < SMALLEST_PAGE) throw new JiraFailure('Jira takes too long to answer.')
      this.pageSize = Math.ceil(this.pageSize / 2)
      return this.getPage(asked)
    }
  }
}
