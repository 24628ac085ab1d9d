import type { Handlers } from '@/shared/bus'
import type { CloudHttp } from '@/shared/cloud'
import { toAnswer, type LinearCloudRequests, type LinearIntegrationRecord } from '@/shared/linear'
import type { CloudContext } from '../CloudContext'
import { LinearGraphqlClient } from './LinearGraphqlClient'
import { LinearTransport } from './LinearTransport'

/** What the cloud worker answers about Linear. */
export function createLinearOperations(context: CloudContext, http: CloudHttp): Handlers<LinearCloudRequests> {
  const transport = new LinearTransport(context, http)
  const client = (integration: LinearIntegrationRecord) =>
    new LinearGraphqlClient((query, variables) => transport.send(integration, query, variables))

  return {
    'linear get myself': ({ integration }) => toAnswer(client(integration).getMyself()),
    'linear get organization': ({ integration }) => toAnswer(client(integration).getOrganization()),
    'linear get priorities': ({ integration }) => toAnswer(client(integration).getPriorities()),
    'linear get teams': ({ integration, ...query }) => toAnswer(client(integration).getTeams(query)),
    'linear get cycles': ({ integration, ...query }) => toAnswer(client(integration).getCycles(query)),
    'linear get projects': ({ integration, ...query }) => toAnswer(client(integration).getProjects(query)),
    'linear get states': ({ integration, ...query }) => toAnswer(client(integration).getStates(query)),
    'linear get labels': ({ integration, ...query }) => toAnswer(client(integration).getLabels(query)),
    'linear get users': ({ integration, ...query }) => toAnswer(client(integration).getUsers(query)),
    'linear get issues': ({ integration, ...query }) => toAnswer(client(integration).getIssues(query)),
    'linear get issue': ({ integration, ...lookup }) => toAnswer(client(integration).getIssue(lookup)),
    'linear search issues': ({ integration, query, filter }) =>
      toAnswer(client(integration).searchIssues(query, filter)),
    'linear get comments and history': ({ integration, issueId }) =>
      toAnswer(client(integration).getCommentsAndHistory(issueId)),
    'linear update issue': ({ integration, issueId, issue }) =>
      toAnswer(client(integration).updateIssue(issueId, issue)),
  }
}
