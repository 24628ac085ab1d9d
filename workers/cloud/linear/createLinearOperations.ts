/*
 * Connects the messages about Linear to the methods of LinearGraphqlClient. A handler splits the
 * integration from the rest of its message, makes a client bound to that integration and wraps the
 * running call in answer, which adds the time of the last answer. The clients are made anew for
 * each message, while the transport beneath them is shared.
 */
import type { Handlers } from '@/shared/bus'
import type { CloudHttp } from '@/shared/cloud'
import { toAnswer, type LinearAnswer, type LinearCloudRequests, type LinearIntegrationRecord } from '@/shared/linear'
import type { CloudContext } from '../CloudContext'
import { LinearGraphqlClient } from './LinearGraphqlClient'
import { LinearTransport } from './LinearTransport'

/** What the cloud worker answers about Linear. */
export function createLinearOperations(context: CloudContext, http: CloudHttp): Handlers<LinearCloudRequests> {
  // There must be one transport for all messages, because it remembers renewed tokens. A new one
  // per message would begin with the first token again and have to renew it once that has ended.
  const transport = new LinearTransport(context, http)
  const client = (integration: LinearIntegrationRecord) =>
    new LinearGraphqlClient((query, variables) => transport.send(integration, query, variables))
  // The date is read after the work has been awaited. Put before the spread, it would be the time
  // of an earlier answer.
  const answer = async <Data>(work: Promise<Data>): Promise<LinearAnswer<Data>> => ({
    ...(await toAnswer(work)),
    date: transport.lastAnswer,
  })

  // Where the rest of a message is passed on as the query, its fields become the variables of the
  // GraphQL document, so the integration with its credentials has to be taken out first.
  return {
    'linear get myself': ({ integration }) => answer(client(integration).getMyself()),
    'linear get organization': ({ integration }) => answer(client(integration).getOrganization()),
    'linear get priorities': ({ integration }) => answer(client(integration).getPriorities()),
    'linear get teams': ({ integration, ...query }) => answer(client(integration).getTeams(query)),
    'linear get cycles': ({ integration, ...query }) => answer(client(integration).getCycles(query)),
    'linear get projects': ({ integration, ...query }) => answer(client(integration).getProjects(query)),
    'linear get states': ({ integration, ...query }) => answer(client(integration).getStates(query)),
    'linear get labels': ({ integration, ...query }) => answer(client(integration).getLabels(query)),
    'linear get users': ({ integration, ...query }) => answer(client(integration).getUsers(query)),
    'linear get issues': ({ integration, ...query }) => answer(client(integration).getIssues(query)),
    'linear get issue ids': ({ integration, ...query }) => answer(client(integration).getIssueIds(query)),
    'linear get issue': ({ integration, ...lookup }) => answer(client(integration).getIssue(lookup)),
    'linear search issues': ({ integration, query, filter }) => answer(client(integration).searchIssues(query, filter)),
    'linear get comments and history': ({ integration, issueId }) =>
      answer(client(integration).getCommentsAndHistory(issueId)),
    'linear update issue': ({ integration, issueId, issue }) => answer(client(integration).updateIssue(issueId, issue)),
  }
}
