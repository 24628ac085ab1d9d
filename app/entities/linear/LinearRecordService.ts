import type { AppServices } from '@/services'
import { IntegrationType } from '@/shared/constants'
import type * as linear from '@/shared/linear'
import { LinearEntityType as Type, linearIssueUrlPattern, parseId, remoteIdOf } from '@/shared/linear'
import { compareNames } from '@/shared/names/compareNames'
import type { Document } from '@/shared/records'
import { useIntegrationDataStore, useIntegrationStore } from '@/store'
import type { DeserializedIssue } from './DeserializedIssue'

type Find = <Found extends linear.LinearRecord>(id: string | null) => Found | undefined

const byName = (a: { name: string }, b: { name: string }) => compareNames(a.name, b.name)
const stateOrder = ['triage', 'backlog', 'unstarted', 'started', 'completed', 'canceled']

/** Reads what the open vault has of its Linear workspace. */
export class LinearRecordService {
  readonly parseId = parseId

  constructor(protected readonly context: AppServices) {}

  getIntegration(): linear.LinearIntegrationRecord | undefined {
    return useIntegrationStore().byType(IntegrationType.LINEAR)[0] as linear.LinearIntegrationRecord | undefined
  }

  getById<Found extends linear.LinearRecord = linear.LinearIssueRecord>(id?: string | null): Found | undefined {
    return id ? ((useIntegrationDataStore().byId(id) as Found | null) ?? undefined) : undefined
  }

  /** For people and parents, whose record may stand under another team than the id says. */
  getInAnyTeam<Found extends linear.LinearRecord>(id?: string | null): Found | undefined {
    if (!id) return undefined
    const { type, id: remoteId } = parseId(id)
    return this.getById<Found>(id) ?? ofKind<Found>(type).find(other => remoteIdOf(other.id) === remoteId)
  }

  getIssueById(id?: string | null): DeserializedIssue | undefined {
    return this.deserializeIssue(this.getById(id)) ?? undefined
  }

  getByIdentifier(identifier: string): linear.LinearIssueRecord | undefined {
    return this.linearIssues.find(issue => issue.identifier === identifier.toUpperCase())
  }

  /** The page that is about the issue. */
  getClip(id: string): Document | null {
    return this.context.entities.page.findByClipId(id)
  }

  /** The identifier in an issue's address. */
  parseUrl(text: string): string | undefined {
    return linearIssueUrlPattern.exec(text)?.[1]
  }

  get linearIssues(): linear.LinearIssueRecord[] {
    return ofKind(Type.ISSUE)
  }

  /** All teams of the workspace, also those whose issues are not fetched. */
  get teams(): linear.LinearTeamRecord[] {
    return ofKind<linear.LinearTeamRecord>(Type.TEAM).toSorted(byName)
  }

  get linearPriorities(): linear.LinearPriorityRecord[] {
    return ofKind<linear.LinearPriorityRecord>(Type.PRIORITY).toSorted((a, b) => a.id.localeCompare(b.id))
  }

  // These take Linear's id of a team.

  teamStates(teamId: string): linear.LinearStateRecord[] {
    return ofTeam<linear.LinearStateRecord>(Type.STATE, teamId).sort(
      (a, b) => stateOrder.indexOf(a.type) - stateOrder.indexOf(b.type) || a.position - b.position,
    )
  }

  /** The users who are known in a team. Some cannot be given issues there, but have or had some. */
  teamUsers(teamId: string): linear.LinearUserRecord[] {
    return ofTeam<linear.LinearUserRecord>(Type.USER, teamId).sort((a, b) => compareNames(a.displayName, b.displayName))
  }

  /** The users to whom the issue can be given, and the one who has it. */
  getAssignees({ id, assignee }: linear.LinearIssueRecord): linear.LinearUserRecord[] {
    return this.teamUsers(parseId(id).teamId ?? '').filter(user => user.isAssignable !== false || user.id === assignee)
  }

  teamProjects(teamId: string): linear.LinearProjectRecord[] {
    return ofTeam<linear.LinearProjectRecord>(Type.PROJECT, teamId).sort(byName)
  }

  /** The cycles of a team, the latest first. */
  teamCycles(teamId: string): linear.LinearCycleRecord[] {
    return ofTeam<linear.LinearCycleRecord>(Type.CYCLE, teamId).sort((a, b) => b.number - a.number)
  }

  /**
   * The labels of the team and of the whole workspace. Groups of labels are left out, since they cannot be put on an
   * issue.
   */
  teamLabels(teamId: string): linear.LinearLabelRecord[] {
    return ofKind<linear.LinearLabelRecord>(Type.LABEL)
      .filter(({ team, isGroup }) => !isGroup && (!team || remoteIdOf(team) === teamId))
      .sort(byName)
  }

  deserializeIssue(issue?: linear.LinearIssueRecord | null): DeserializedIssue | null {
    return issue ? deserialize(issue, id => this.getById(id)) : null
  }

  deserializeIssues(issues: readonly linear.LinearIssueRecord[]): DeserializedIssue[] {
    return issues.map(this.createDeserializer())
  }

  /**
   * For long lists: looks up the statuses, users, labels and so on once for all issues. To be made anew when one of
   * these changes.
   */
  createDeserializer(): (issue: linear.LinearIssueRecord) => DeserializedIssue {
    const kinds = [Type.STATE, Type.USER, Type.PROJECT, Type.LABEL, Type.PRIORITY, Type.CYCLE]
    const records = new Map<string | null, unknown>(kinds.flatMap(ofKind).map(record => [record.id, record]))
    const find = (id => records.get(id)) as Find
    const known = new WeakMap<linear.LinearIssueRecord, DeserializedIssue>()
    return issue => {
      if (!known.has(issue)) known.set(issue, deserialize(issue, find))
      return known.get(issue)!
    }
  }
}

function ofKind<Found extends linear.LinearRecord>(type: string): Found[] {
  return useIntegrationDataStore().byType(type) as Found[]
}

function ofTeam<Found extends linear.LinearRecord>(type: Type, teamId: string): Found[] {
  return ofKind<Found>(type).filter(({ id }) => parseId(id).teamId === teamId)
}

function deserialize(issue: linear.LinearIssueRecord, find: Find): DeserializedIssue {
  return {
    ...issue,
    state: find(issue.state),
    priority: find(issue.priority),
    assignee: find(issue.assignee),
    creator: find(issue.creator),
    project: find(issue.project),
    cycle: find(issue.cycle),
    labels: issue.labels.map(id => find<linear.LinearLabelRecord>(id)).filter(label => label !== undefined),
  }
}
