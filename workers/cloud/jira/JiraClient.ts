/*
 * Wraps Jira's REST calls for one integration and trims or normalises the answers for the rest of
 * the program. The constructor derives the token and the base path from the record, and nearly all
 * requests then go through the private send, which adds both and hands over to the shared
 * transport. Writes run in a fixed order: first the transition, then the edit, then a fresh read
 * whose result is returned. The client keeps no state between calls, so paging is up to the
 * caller, except for comments, which it gathers itself.
 */
import { uniqBy } from 'lodash-es'
import {
  getCredentials,
  isIssueKey,
  JiraStatusCategory,
  siteOf,
  type JiraComment,
  type JiraEdit,
  type JiraIntegrationRecord,
  type JiraPriority,
  type JiraProject,
  type JiraSearchPage,
  type JiraSite,
  type JiraStatus,
  type JiraUser,
  type RemoteJiraIssue,
} from '@/shared/jira'
import { JiraRefusal, type JiraRequest, type JiraTransport } from './JiraTransport'

/**
 * Shared by the read of one issue and the search, so that both ask for the same fields and
 * expansions. A field added here makes every page of a search larger too.
 */
const issueOptions = {
  fields:
    'summary,description,status,issuetype,created,priority,labels,project,assignee,updated,issuelinks,subtasks,' +
    'progress,attachment,reporter,parent,watches,customfield_10020,timetracking',
  expand: 'renderedFields,changelog,transitions',
}

/** The most that Jira gives at once. */
const MOST_IDS = 5000

interface RemoteCategory {
  key?: string
  name?: string
}
/**
 * The category is loosened to optional parts here, and getStatuses turns it into one of the three
 * known words.
 */
type RemoteStatus = Omit<JiraStatus, 'statusCategory'> & { statusCategory?: RemoteCategory }

const categoriesByKey: Record<string, JiraStatusCategory> = { new: 'TODO', indeterminate: 'IN_PROGRESS', done: 'DONE' }

/** The requests to the site of one integration, with the token that its record holds. */
export class JiraClient {
  private readonly token: string
  private readonly site: string
  private readonly baseUrl: string

  constructor(
    private readonly transport: JiraTransport,
    integration: JiraIntegrationRecord,
  ) {
    const credentials = getCredentials(integration)
    // A plain Error rather than a JiraRefusal, because nothing has been asked of Jira yet.
    if (!credentials) throw new Error('No credentials found')
    this.token = credentials.accessToken
    // A record without a site still makes a client, since getSites needs only the token. The
    // encoding keeps the id within its own segment of the path.
    this.site = encodeURIComponent(siteOf(integration)?.id ?? '')
    this.baseUrl = `/ex/jira/${this.site}/rest/api/3`
  }

  getIssue(key: string): Promise<RemoteJiraIssue> {
    return this.send(issuePath(key), { query: issueOptions })
  }

  async getIssuesByJQL(jql: string, page: { maxResults: number; nextPageToken?: string }): Promise<JiraSearchPage> {
    const found = await this.send<JiraSearchPage>('/search/jql', { query: { jql, ...page, ...issueOptions } })
    return { issues: [...found.issues], nextPageToken: found.nextPageToken }
  }

  async getIssueIds(jql: string, nextPageToken?: string): Promise<{ ids: string[]; nextPageToken?: string | null }> {
    // On the first page the token is undefined, and the transport leaves such values out of the
    // address.
    const query = { jql, nextPageToken, fields: 'id', maxResults: MOST_IDS }
    const found = await this.send<{ issues: { id: string }[]; nextPageToken?: string | null }>('/search/jql', { query })
    return { ids: found.issues.map(({ id }) => id), nextPageToken: found.nextPageToken }
  }

  async countIssues(jql: string): Promise<number> {
    return (await this.send<{ count: number }>('/search/approximate-count', { method: 'POST', body: { jql } })).count
  }

  /** There is no second page to ask for: Jira looks only through its first thousand users, and then leaves some out. */
  getUsers(projectKeys: string): Promise<JiraUser[]> {
    const query = { projectKeys, query: '', startAt: 0, maxResults: 1000 }
    return this.send('/user/assignable/multiProjectSearch', { query })
  }

  async getComments(key: string, startAt: number, maxResults: number): Promise<{ comments: JiraComment[] }> {
    const comments: JiraComment[] = []
    // Jira may give fewer comments than asked for, so the loop goes on from what it has. With
    // startAt 0, maxResults 250, a total of 180 and pages of 100, it asks for 250 from 0, then for
    // 150 from 100, and stops at 180.
    while (comments.length < maxResults) {
      const query = { startAt: startAt + comments.length, maxResults: maxResults - comments.length }
      const page = await this.send<{ comments: JiraComment[]; total: number }>(`${issuePath(key)}/comment`, {
        query: { ...query, orderBy: '-created', expand: 'renderedBody' },
      })
      comments.push(...page.comments)
      // An empty page ends the loop even when the total promises more. Otherwise the same request
      // would be repeated without end.
      if (page.comments.length === 0 || startAt + comments.length >= page.total) break
    }
    return { comments }
  }

  async getStatuses(project: string): Promise<{ values: JiraStatus[] }> {
    const types = await this.send<{ statuses: RemoteStatus[] }[]>(`/project/${encodeURIComponent(project)}/statuses`)
    // Jira lists the statuses per issue type, so a shared one comes several times. With 1 and 2
    // for one type and 2 and 3 for another, this leaves 1, 2 and 3, keeping the first copy of 2.
    const statuses = uniqBy(
      types.flatMap(type => type.statuses),
      'id',
    )
    return {
      values: statuses.map(status => ({ ...status, statusCategory: resolveStatusCategory(status.statusCategory) })),
    }
  }

  async getPriorities(): Promise<JiraPriority[]> {
    return [...(await this.send<JiraPriority[]>('/priority'))]
  }

  async getProjects(startAt: number, maxResults: number): Promise<JiraProject[]> {
    return (await this.send<{ values: JiraProject[] }>('/project/search', { query: { startAt, maxResults } })).values
  }

  getMyself(): Promise<JiraUser> {
    return this.send('/myself')
  }

  getSites(): Promise<JiraSite[]> {
    return this.transport.json(this.token, '/oauth/token/accessible-resources')
  }

  /** An edit request ignores a transition, so that goes first and by itself. */
  async updateIssue(key: string, { transition, update, fields }: JiraEdit): Promise<RemoteJiraIssue | null> {
    // An edit with nothing in it sends no request, and null tells the caller that there is no
    // fresh issue to read.
    if (!transition && !update && !fields) return null
    if (transition) await this.send(`${issuePath(key)}/transitions`, { method: 'POST', body: { transition } })
    if (update || fields) await this.editIssue(key, { update, fields })
    return this.getIssue(key)
  }

  getAttachmentMetadata(id: string): Promise<{ mimeType?: string }> {
    return this.send(`/attachment/${encodeURIComponent(id)}`)
  }

  getAttachment(id: string, preview: boolean): Promise<Uint8Array> {
    const path = `${this.baseUrl}/attachment/${preview ? 'thumbnail' : 'content'}/${encodeURIComponent(id)}`
    return this.transport.bytes(this.token, path, { query: { redirect: false } })
  }

  getMedia(path: string): Promise<Blob> {
    // The path given must bring its own API version, which is why this builds on the site and not
    // on baseUrl.
    return this.transport.file(this.token, `/ex/jira/${this.site}/rest/api/${path}`)
  }

  private async editIssue(key: string, { update, fields }: JiraEdit): Promise<void> {
    if (typeof fields?.description === 'string') {
      // Plain text has to be wrapped as a document with one paragraph. Its version is taken from
      // the present description, or is 1 when the issue has none. A description that is already an
      // object skips this extra read.
      const current = await this.send<{ fields: { description?: { version?: number } | null } }>(issuePath(key))
      const content = [{ type: 'paragraph', content: [{ text: fields.description, type: 'text' }] }]
      fields = { ...fields, description: { type: 'doc', version: current.fields.description?.version ?? 1, content } }
    }
    await this.send(issuePath(key), { method: 'PUT', body: { update, fields } })
  }

  /**
   * The type of the body is only asserted, not checked. An empty answer comes back as null, so a
   * transition or an edit can pass through here as well.
   */
  private send<Body>(path: string, request?: JiraRequest): Promise<Body> {
    return this.transport.json(this.token, this.baseUrl + path, request)
  }
}

function issuePath(key: string): string {
  // Thrown before any request is made, in the form of a refusal by Jira, so that callers handle a
  // bad key like any other 400. It also keeps text that is no key out of the path.
  if (!isIssueKey(key)) throw new JiraRefusal({ status: 400, statusText: 'Not the key of an issue', data: null })
  return `/issue/${key}`
}

/** The key is always the same, while the name may be translated. */
function resolveStatusCategory({ key = '', name }: RemoteCategory = {}): JiraStatusCategory {
  // The name is compared only for want of a known key. A key of 'done' gives DONE whatever the
  // name says, while an unknown key with an unknown name ends as IN_PROGRESS.
  const byName = Object.values(categoriesByKey).find(word => JiraStatusCategory[word] === name)
  return categoriesByKey[key] ?? byName ?? 'IN_PROGRESS'
}
