import { chunk, pick } from 'lodash-es'
import {
  createId,
  createSiteId,
  enabledProjects,
  JiraEntityType,
  parseId,
  projectKeyOf,
  siteOf,
  withSiteFirst,
  type ChosenJiraProject,
  type JiraComment,
  type JiraIssueRecord,
  type JiraProject,
  type JiraSite,
  type JiraUser,
  type RemoteJiraIssue,
} from '@/shared/jira'
import type { IntegrationData } from '@/shared/records'
import type { IntegrationContext } from '../IntegrationContext'
import { IntegrationItems } from '../IntegrationItems'
import { JiraFailure, type JiraAccess } from './JiraAccess'
import type { StoredIntegration } from './StoredIntegration'
import { isFollowed, toIssueRecord, type NewsRule } from './toIssueRecord'
import { editableProperties } from './toJiraEdit'

const PROJECTS_PER_PAGE = 50
/** Each takes a request. */
const COMMENTS_AT_ONCE = 5

/** Reads what one integration mirrors from Jira, and stores it as records. */
export class JiraController {
  private readonly items: IntegrationItems<IntegrationData>

  constructor(
    context: IntegrationContext,
    readonly access: JiraAccess,
    readonly stored: StoredIntegration,
    private readonly site: JiraSite,
  ) {
    this.items = new IntegrationItems(context, stored)
  }

  getMyself(): Promise<JiraUser> {
    return this.access.ask(this.stored, 'jira integration get myself', {})
  }

  async loadMetadata(): Promise<void> {
    const [myself, projects, priorities] = await Promise.all([
      this.getMyself(),
      this.getProjects(),
      this.access.ask(this.stored, 'jira integration get priorities', {}),
      this.followSite().catch((error: unknown) => console.warn('The address of the site was not read', error)),
    ])
    const chosen = new Set(enabledProjects(await this.stored.read()).map(({ id }) => parseId(id).entityId))
    const idOf = (remoteId: string, kind: JiraEntityType) => createSiteId(this.site.id, remoteId, kind)
    await this.saveIntegrationData([
      { ...myself, id: idOf(myself.accountId, JiraEntityType.MYSELF) },
      ...priorities.map((priority, order) => ({
        ...priority,
        id: idOf(priority.id, JiraEntityType.PRIORITY),
        order,
      })),
      ...projects.map(project => ({
        ...project,
        id: idOf(project.id, JiraEntityType.PROJECT),
        syncEnabled: chosen.has(project.id),
      })),
    ])
  }

  /** A site that is renamed keeps its id. */
  private async followSite(): Promise<void> {
    const clouds = await this.access.ask(this.stored, 'jira integration get sites', {})
    const present = clouds.find(({ id }) => id === this.site.id)
    if (!present || present.url === this.site.url) return
    await this.stored.update(record => {
      const { clouds: sites, cloudUrl } = withSiteFirst({ ...record, data: { clouds } }, siteOf(record)).data!
      return { data: { clouds: sites, cloudUrl } }
    })
  }

  /** The project in which an issue is by now. */
  projectOf({ key, fields }: RemoteJiraIssue): ChosenJiraProject {
    return { id: createSiteId(this.site.id, fields.project?.id ?? '', JiraEntityType.PROJECT), key: projectKeyOf(key) }
  }

  async loadStatuses({ id }: ChosenJiraProject): Promise<void> {
    const { values } = await this.access.ask(this.stored, 'jira integration get statuses', {
      project: parseId(id).entityId,
    })
    await this.saveIntegrationData(
      values.map(status => ({ id: createId(id, status.id, JiraEntityType.STATUS), status, transitions: [] })),
    )
  }

  async loadUsers({ id, key }: ChosenJiraProject): Promise<void> {
    const users = await this.access.ask(this.stored, 'jira integration get users', { project: key })
    const type = JiraEntityType.USER
    await this.saveIntegrationData(
      users.map(user => ({ id: createId(id, user.accountId, type), type, user, isAssignable: true })),
    )
  }

  getIssue(key: string): Promise<RemoteJiraIssue> {
    return this.access.ask(this.stored, 'jira integration get issue', { key })
  }

  /** Null when Jira has no issue with that key. */
  findIssue(key: string): Promise<RemoteJiraIssue | null> {
    return this.getIssue(key).catch((error: unknown) => {
      if (error instanceof JiraFailure && error.status === 404) return null
      throw error
    })
  }

  /**
   * Stores issues and answers their records. What the person has changed stays as it is here until `IssueEdits` knows
   * whether Jira has taken it.
   */
  async saveIssues(projectId: string, found: RemoteJiraIssue[], news?: NewsRule): Promise<JiraIssueRecord[]> {
    const issues = news ? await this.readComments(projectId, found, news) : found
    // Not before: an edit can begin while Jira is being asked.
    const { edits } = await this.stored.readLoads()
    return this.storeIssues(projectId, issues, edits, news)
  }

  /** Stores an issue as Jira has it, also what the person has changed. */
  async settleIssue(projectId: string, issue: RemoteJiraIssue): Promise<JiraIssueRecord | undefined> {
    return (await this.storeIssues(projectId, [issue]))[0]
  }

  /** Jira's search learns of edits late, so a stored issue can be newer than the one that was found, and stays. */
  private async storeIssues(
    projectId: string,
    issues: RemoteJiraIssue[],
    edits: string[] = [],
    news?: NewsRule,
  ): Promise<JiraIssueRecord[]> {
    const { id: integrationId, vaultId } = this.stored
    const known = await this.listKnown(projectId, issues)
    const records = issues.map(issue => {
      const stored = known.get(issue.id)
      if (stored && Date.parse(stored.properties.updated) > Date.parse(issue.fields.updated)) return stored
      const place = { vaultId, integrationId, site: this.site, project: this.projectIdOf(issue, projectId) }
      const record = toIssueRecord(issue, place, stored, news)
      if (stored && edits.includes(record.id))
        Object.assign(record.properties, pick(stored.properties, editableProperties))
      return record
    })
    await this.savePeople(projectId, issues)
    await this.saveIntegrationData(records.filter(record => record !== known.get(parseId(record.id).entityId)))
    await this.leaveFormerProjects(records)
    return records
  }

  /** An issue can be in another project than was asked for: Jira also finds a moved issue by its old key. */
  private projectIdOf({ fields }: RemoteJiraIssue, asked: string): string {
    return fields.project ? createSiteId(this.site.id, fields.project.id, JiraEntityType.PROJECT) : asked
  }

  /** The stored records of these issues, by Jira's ids. */
  private async listKnown(projectId: string, issues: RemoteJiraIssue[]): Promise<Map<string, JiraIssueRecord>> {
    const ids = issues.map(issue => createId(this.projectIdOf(issue, projectId), issue.id))
    const stored = (await this.items.listByIds(ids)) as JiraIssueRecord[]
    return new Map(stored.filter(record => record?.properties).map(record => [parseId(record.id).entityId, record]))
  }

  /**
   * Adds the newest comments to issues that the person follows. Neither the search nor the history tells of comments.
   */
  private async readComments(
    projectId: string,
    issues: RemoteJiraIssue[],
    { since, accountId }: NewsRule,
  ): Promise<RemoteJiraIssue[]> {
    const known = await this.listKnown(projectId, issues)
    const read = async (issue: RemoteJiraIssue): Promise<RemoteJiraIssue> => {
      const newest = isFollowed(issue, accountId) ? await this.getNewestComment(issue.id) : undefined
      if (!newest) return issue
      const judgedUntil = Math.max(since, Date.parse(known.get(issue.id)?.properties.commentedAt ?? '') || 0)
      const isNew = Date.parse(newest.created) > judgedUntil
      const commentOnWatchedIssue = isNew ? newest.author?.accountId !== accountId : undefined
      return { ...issue, commentOnWatchedIssue, commentedAt: newest.created }
    }
    const all: RemoteJiraIssue[] = []
    for (const some of chunk(issues, COMMENTS_AT_ONCE)) all.push(...(await Promise.all(some.map(read))))
    return all
  }

  private async getNewestComment(issueId: string): Promise<JiraComment | undefined> {
    const asked = { issueId, startAt: 0, maxResults: 1 }
    try {
      return (await this.access.ask(this.stored, 'jira integration get comments', asked)).comments[0]
    } catch (error) {
      console.warn(`The comments of issue ${issueId} were not read`, error)
      return undefined
    }
  }

  /** Stores the people whom issues name. Jira's list leaves out who has left, and in large companies most others. */
  private async savePeople(projectId: string, issues: RemoteJiraIssue[]): Promise<void> {
    const type = JiraEntityType.USER
    const people = new Map(
      issues.flatMap(issue =>
        [issue.fields.assignee, issue.fields.reporter].flatMap(user =>
          user ? [[createId(this.projectIdOf(issue, projectId), user.accountId, type), user] as const] : [],
        ),
      ),
    )
    const known = new Set((await this.items.listByIds([...people.keys()])).map(({ id }) => id))
    const unknown = [...people].filter(([id]) => !known.has(id))
    await this.saveIntegrationData(unknown.map(([id, user]) => ({ id, type, user, isAssignable: false })))
  }

  /**
   * Looks after stored issues that are no longer listed. They were deleted, or moved to a project that is not chosen,
   * and no search for changes tells of that.
   */
  async followMissing(projectId: string, there: Set<string>): Promise<void> {
    const prefix = createId(projectId, '')
    const missing = (await this.items.listIds()).filter(id => id.startsWith(prefix) && !there.has(parseId(id).entityId))
    await this.follow((await this.items.listByIds(missing)) as JiraIssueRecord[])
  }

  /** Reads issues again that pages name, and whose projects are not chosen. */
  async readOthersAgain(chosen: ChosenJiraProject[]): Promise<void> {
    const issues = (await this.items.listByQuery({ type: { eq: JiraEntityType.ISSUE } })) as JiraIssueRecord[]
    await this.follow(issues.filter(({ properties }) => chosen.every(({ id }) => id !== properties.project)))
  }

  private async follow(issues: JiraIssueRecord[]): Promise<void> {
    for (const { id, properties } of issues.filter(({ isGone }) => !isGone)) {
      const found = await this.findIssue(parseId(id).entityId)
      const [issue] = found ? await this.saveIssues(properties.project, [found]) : []
      if (issue?.id !== id) await this.items.save({ id, isGone: true })
    }
  }

  /** Removes the records that moved issues had in their former projects. */
  private async leaveFormerProjects(issues: JiraIssueRecord[]): Promise<void> {
    const formerIds = issues.flatMap(({ id, properties: { changelog } }) =>
      changelog
        .flatMap(({ items = [] }) => items)
        .flatMap(({ field, from }) =>
          field === 'project' && from ? createSiteId(this.site.id, from, JiraEntityType.PROJECT) : [],
        )
        .map(project => createId(project, parseId(id).entityId))
        .filter(formerId => formerId !== id),
    )
    const former = (await this.items.listByIds(formerIds)) as JiraIssueRecord[]
    await this.items.saveAll(former.filter(({ isGone }) => !isGone).map(({ id }) => ({ id, isGone: true })))
  }

  async saveIntegrationData<Item extends { id: string }>(items: Item[]): Promise<void> {
    const { id: integrationId, vaultId } = this.stored
    await this.items.store(items.map(item => ({ ...item, vaultId, integrationId, integrationType: 'jira' })))
  }

  async getProjects(): Promise<JiraProject[]> {
    const projects: JiraProject[] = []
    for (;;) {
      const asked = { startAt: projects.length, maxResults: PROJECTS_PER_PAGE }
      const page = await this.access
        .ask(this.stored, 'jira integration get projects', asked)
        .catch((error: unknown) => {
          // Jira's way to say that the account can see no project.
          if (error instanceof JiraFailure && error.status === 404) return []
          throw error
        })
      if (page.length === 0) return projects
      projects.push(...page)
    }
  }
}
