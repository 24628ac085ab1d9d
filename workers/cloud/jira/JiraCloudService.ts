/*
 * Maps the messages of the bus to calls of JiraClient and turns their outcome into a response with
 * a status. Most handlers go through ask, which builds a client for that one message, runs the
 * call and translates what it throws. Attachments and media are reduced further, to the bare data
 * or null. Setting up an integration and refreshing its credentials bypass ask: the first answers
 * with a record, the second with what the backend says. The transport is shared by all messages
 * and supplies the time of the last answer.
 */
import type { Handlers } from '@/shared/bus'
import type { CloudResponse } from '@/shared/bus/requests/cloud'
import { apiRoot, type CloudHttp } from '@/shared/cloud'
import { getCredentials, type JiraCloudRequests, type JiraIntegrationRecord } from '@/shared/jira'
import { JiraClient } from './JiraClient'
import { JiraRefusal, JiraSilence, type JiraTransport } from './JiraTransport'

/** Answers every message for Jira. No failure leaves it as an error. */
export class JiraCloudService {
  readonly operations: Handlers<JiraCloudRequests> = {
    'jira integration get issue': ({ integration, key }) => this.ask(integration, client => client.getIssue(key)),
    'jira integration get issues': ({ integration, jql, maxResults, nextPageToken, withTotal }) =>
      this.ask(integration, async client => {
        // The total serves only to show the progress, so it may fail.
        const total = withTotal ? client.countIssues(jql).catch(() => undefined) : undefined
        // The count is already under way while the search runs, so asking for it adds little
        // waiting. Its catch is attached at once, so that it cannot become an unhandled rejection
        // if the search fails first.
        return { ...(await client.getIssuesByJQL(jql, { maxResults, nextPageToken })), total: await total }
      }),
    'jira integration get issue ids': ({ integration, jql, nextPageToken }) =>
      this.ask(integration, client => client.getIssueIds(jql, nextPageToken)),
    'jira integration get projects': ({ integration, startAt = 0, maxResults = 100 }) =>
      this.ask(integration, client => client.getProjects(startAt, maxResults)),
    'jira integration get statuses': ({ integration, project }) =>
      this.ask(integration, client => client.getStatuses(project)),
    'jira integration get priorities': ({ integration }) => this.ask(integration, client => client.getPriorities()),
    'jira integration get myself': ({ integration }) => this.ask(integration, client => client.getMyself()),
    'jira integration get sites': ({ integration }) => this.ask(integration, client => client.getSites()),
    'jira integration get users': ({ integration, project }) =>
      this.ask(integration, client => client.getUsers(project)),
    'jira integration get comments': ({ integration, issueId, startAt, maxResults }) =>
      this.ask(integration, client => client.getComments(issueId, startAt, maxResults)),
    'jira integration save issue': ({ integration, key, transition, update, fields }) =>
      this.ask(integration, client => client.updateIssue(key, { transition, update, fields })),
    'jira integration get attachment': async ({ integration, attachmentId, preview = true }) => {
      const { status, data } = await this.ask(integration, client => getAttachment(client, attachmentId, preview))
      // The status must be checked, because after a failure data holds an empty list or Jira's
      // error body instead of the attachment.
      return status === 200 ? data : null
    },
    'jira integration get media': async ({ integration, path }) => {
      const { status, data } = await this.ask(integration, client => client.getMedia(path))
      return status === 200 ? data : null
    },
    'jira integration initialize integration': record => this.initializeIntegration(record),
    'jira integration refresh credentials': async ({ integration }) => {
      const token = getCredentials(integration)?.refreshToken
      // Without a refresh token there is nothing to exchange, so the answer is 403 and the backend
      // is not asked.
      if (!token) return { status: 403, data: null }
      // Signed out, this may be another backend than the one that connected Jira, which must not get the token.
      if (!(await this.http.tokens.current())) return { status: 401, data: null }
      return this.http.request('POST', `${apiRoot}/${integration.vaultId}/integrations/jira/token`, { body: { token } })
    },
  }

  constructor(
    private readonly transport: JiraTransport,
    private readonly http: CloudHttp,
  ) {}

  private async ask<Data>(
    integration: JiraIntegrationRecord,
    call: (client: JiraClient) => Promise<Data>,
  ): Promise<CloudResponse<Data>> {
    try {
      // The client is built inside the try, since its constructor throws when the record has no
      // credentials. That too becomes a response, with status 500.
      const data = await call(new JiraClient(this.transport, integration))
      return { data, status: 200, statusText: 'OK', date: this.transport.lastAnswer }
    } catch (error) {
      // A refusal keeps Jira's own status, along with the error body and any waiting time that the
      // transport has read.
      if (error instanceof JiraRefusal) return error.response as CloudResponse<Data>
      // A timeout shows itself in two ways: as a JiraSilence with that reason, or as the
      // TimeoutError with which an aborted fetch rejects. Both become 504, and other failures
      // become 500.
      const isLate =
        error instanceof Error &&
        (error instanceof JiraSilence ? error.failure === 'timeout' : error.name === 'TimeoutError')
      return { data: [], status: isLate ? 504 : 500, statusText: '' } as unknown as CloudResponse<Data>
    }
  }

  private async initializeIntegration(record: JiraIntegrationRecord): Promise<JiraIntegrationRecord> {
    // Checked first because the constructor of the client would throw outside the catch below.
    if (!getCredentials(record)) return record
    // A failure counts as having no sites: the record still comes back, with an empty list and no
    // cloudUrl. Otherwise the first site gives the cloudUrl.
    const clouds = await new JiraClient(this.transport, record).getSites().catch(() => [])
    return { ...record, data: { ...record.data, clouds, cloudUrl: clouds[0]?.url } }
  }
}

async function getAttachment(client: JiraClient, id: string, preview: boolean): Promise<string | null> {
  // Both requests run side by side, and if either fails, so does the whole attachment.
  const [{ mimeType = '' }, bytes] = await Promise.all([
    client.getAttachmentMetadata(id),
    client.getAttachment(id, preview),
  ])
  if (bytes.length === 0) return null
  // btoa takes only characters up to 255, so the bytes become one character apiece. Converting
  // them singly also avoids passing a large file as arguments of a single call.
  const base64 = btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
  // A type of 'image/png' gives a data URL that begins with 'data:image/png;base64,'. Other types,
  // or a missing one, give bare base64.
  return mimeType.startsWith('image') ? `data:image/${mimeType.split('/').at(-1)};base64,${base64}` : base64
}
