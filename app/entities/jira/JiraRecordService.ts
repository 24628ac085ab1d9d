import { sortBy } from 'lodash-es'
import {
  createId,
  createSiteId,
  enabledProjects,
  isOfSite,
  JiraEntityType,
  loadsIdOf,
  parseId,
  siteOf,
  type JiraIntegrationRecord,
  type JiraIssueRecord,
  type JiraLoads,
  type JiraMyselfRecord,
  type JiraPriorityRecord,
  type JiraProjectProgress,
  type JiraProjectRecord,
  type JiraStatusRecord,
  type JiraUserRecord,
} from '@/shared/jira'
import { withoutPlace } from '@/shared/integrations'
import type { IntegrationData } from '@/shared/records'
import { useIntegrationDataStore, useIntegrationStore } from '@/store'

const categoryRanks = { TODO: 0, IN_PROGRESS: 1, UNKNOWN: 1, DONE: 2 }

/** Reads what the open vault has of its Jira site. */
export class JiraRecordService {
  parseId = parseId

  getIntegrations(): JiraIntegrationRecord[] {
    return useIntegrationStore().byType('jira')
  }

  getIntegration(): JiraIntegrationRecord | undefined {
    return this.getIntegrations()[0]
  }

  isAuthorized(): boolean {
    const integration = this.getIntegration()
    return integration !== undefined && integration.authStatus !== 'unauthorized'
  }

  getLoads(): JiraLoads {
    const integration = this.getIntegration()
    return (integration && this.getById<IntegrationData & JiraLoads>(loadsIdOf(integration.id))) ?? {}
  }

  /** How far a project's issues are loaded. A load that has failed waits, and does not count as running. */
  getRunningLoad(project: string | null): JiraProjectProgress | undefined {
    return this.getIntegration()?.failure ? undefined : this.getLoads().updateProgress?.[project ?? '']
  }

  getById<Item extends IntegrationData = JiraIssueRecord>(id: string | null | undefined): Item | undefined {
    return ((id && useIntegrationDataStore().byId(id)) || undefined) as Item | undefined
  }

  /** Finds an issue that a page names, also if it was moved to another project since and has another id there. */
  getIssueById(id: string | null | undefined): JiraIssueRecord | undefined {
    const issue = this.getById(id)
    if (!id || (issue && !issue.isGone)) return issue
    return this.getIssues().find(other => withoutPlace(other.id) === withoutPlace(id)) ?? issue
  }

  getByKey(key: string): JiraIssueRecord | undefined {
    const item = useIntegrationDataStore().byKey(key)
    return item?.type === JiraEntityType.ISSUE ? (item as JiraIssueRecord) : undefined
  }

  /** The issue that a page mentions. Other sites have issues with the same keys. */
  getMentioned(key: string, address: string): JiraIssueRecord | undefined {
    return this.isOnSite(address) ? this.getByKey(key) : undefined
  }

  /** Whether an address can lead to the connected site. Old mentions have none. */
  isOnSite(address: string): boolean {
    const site = siteOf(this.getIntegration())
    return !site || !address || isOfSite(address, site)
  }

  getStatusById(id: string): JiraStatusRecord | undefined {
    return this.getById(id)
  }

  /** A status of the project of that issue, by Jira's own id. */
  getStatusFor(issueId: string, statusId: string): JiraStatusRecord | undefined {
    return this.getById(createId(issueId, statusId, JiraEntityType.STATUS))
  }

  getMyself(): JiraMyselfRecord | undefined {
    return this.ofType<JiraMyselfRecord>(JiraEntityType.MYSELF)[0]
  }

  getPriorities(): JiraPriorityRecord[] {
    return sortBy(this.ofType<JiraPriorityRecord>(JiraEntityType.PRIORITY), 'order')
  }

  getProjects(): JiraProjectRecord[] {
    return this.ofType(JiraEntityType.PROJECT)
  }

  getProjectOf(issueId: string): JiraProjectRecord | undefined {
    const { siteId, projectId } = parseId(issueId)
    return this.getById(createSiteId(siteId, projectId, JiraEntityType.PROJECT))
  }

  getProjectByKey(projectKey: string): JiraProjectRecord | undefined {
    return this.getProjects().find(({ key }) => key === projectKey)
  }

  /** The projects whose issues are fetched, in the order in which they were chosen. */
  getSyncedProjects(): JiraProjectRecord[] {
    return this.getIntegrations()
      .flatMap(enabledProjects)
      .flatMap(({ id }) => this.getById<JiraProjectRecord>(id) ?? [])
  }

  /** The issues of a project, or of all projects if none is named. */
  getIssues(project?: string | null): JiraIssueRecord[] {
    const issues: JiraIssueRecord[] =
      project === undefined ? this.ofType(JiraEntityType.ISSUE) : this.ofProject(JiraEntityType.ISSUE, project)
    return issues.filter(({ isGone }) => !isGone)
  }

  /** The users who are known in a project. Some cannot be given issues there, but have or had some. */
  getUsers(project: string | null): JiraUserRecord[] {
    return this.ofProject(JiraEntityType.USER, project)
  }

  /** The users to whom the issue can be given, and the one who has it. */
  getAssignees({ id, properties }: JiraIssueRecord): JiraUserRecord[] {
    return this.getUsers(id).filter(user => user.isAssignable !== false || user.id === properties.assignee)
  }

  /** The statuses of a project in the order that the person gave them. Those without one follow by their category. */
  getStatuses(project: string | null): JiraStatusRecord[] {
    const rankOf = ({ order, status }: JiraStatusRecord) => order ?? 1e6 + (categoryRanks[status.statusCategory] ?? 1)
    return this.ofProject<JiraStatusRecord>(JiraEntityType.STATUS, project).sort((a, b) => rankOf(a) - rankOf(b))
  }

  private ofType<Item extends IntegrationData>(kind: JiraEntityType): Item[] {
    return useIntegrationDataStore().byType(kind) as Item[]
  }

  private ofProject<Item extends IntegrationData>(kind: JiraEntityType, project: string | null): Item[] {
    if (!project) return []
    const prefix = createId(project, '', kind)
    return this.ofType<Item>(kind).filter(({ id }) => id.startsWith(prefix))
  }
}
