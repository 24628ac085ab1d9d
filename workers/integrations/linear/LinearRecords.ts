import type * as linear from '@/shared/linear'
import { createId, LinearEntityType as Type } from '@/shared/linear'

/** Turns what Linear answers into the records of one integration. */
export class LinearRecords {
  constructor(private readonly integration: linear.LinearIntegrationRecord) {}

  idOf(type: Type, id: string | number, teamId?: string): string {
    const { organization } = this.integration.data
    if (!organization) throw new Error(`Integration ${this.integration.id} does not know its workspace yet`)
    return createId(type, organization.id, id, teamId)
  }

  record<Remote extends { id: string | number }>(
    type: Type,
    remote: Remote,
    teamId?: string,
  ): Omit<Remote, 'id'> & linear.LinearRecord {
    const { id: integrationId, vaultId } = this.integration
    return { ...remote, id: this.idOf(type, remote.id, teamId), vaultId, integrationId, integrationType: 'linear' }
  }

  label(label: linear.LinearRemoteLabel): linear.LinearLabelRecord {
    return { ...this.record(Type.LABEL, label), team: label.team ? this.idOf(Type.TEAM, label.team) : null }
  }

  /** All states of a team. Those that count as started share the way from begun to done evenly. */
  states(states: linear.LinearRemoteState[], teamId: string): linear.LinearStateRecord[] {
    const started = states.filter(({ type }) => type === 'started').sort((a, b) => a.position - b.position)
    return states.map(state => ({
      ...this.record(Type.STATE, state, teamId),
      progress: (started.indexOf(state) + 1) / (started.length + 1),
    }))
  }

  /** Everything that an issue refers to gets an id under the issue's own team, even a parent in another one. */
  issue(issue: linear.LinearRemoteIssue): linear.LinearIssueRecord {
    const inTeam = (type: Type, id?: string) => (id ? this.idOf(type, id, issue.team) : null)
    return {
      ...this.record(Type.ISSUE, issue, issue.team),
      assignee: inTeam(Type.USER, issue.assignee?.id),
      creator: inTeam(Type.USER, issue.creator?.id),
      project: inTeam(Type.PROJECT, issue.project),
      cycle: inTeam(Type.CYCLE, issue.cycle),
      parent: inTeam(Type.ISSUE, issue.parent),
      state: this.idOf(Type.STATE, issue.state, issue.team),
      labels: issue.labels.map(id => this.idOf(Type.LABEL, id)),
      priority: this.idOf(Type.PRIORITY, issue.priority),
      team: this.idOf(Type.TEAM, issue.team),
    }
  }

  /** Somebody whom an issue of the team names. */
  user(user: linear.LinearRemoteUser, teamId: string, isAssignable: boolean): linear.LinearUserRecord {
    return { ...this.record(Type.USER, user, teamId), isAssignable }
  }

  activity(activity: linear.LinearActivity, teamId: string): linear.LinearActivity {
    const userOf = (id?: string | null) => (id ? this.idOf(Type.USER, id, teamId) : null)
    return {
      ...activity,
      comments: activity.comments.map(comment => ({ ...comment, userId: userOf(comment.userId) })),
      history: activity.history.map(entry => ({ ...entry, actorId: userOf(entry.actorId) })),
    }
  }
}
