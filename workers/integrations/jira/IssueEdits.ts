import { omit, pick } from 'lodash-es'
import { JIRA_EDIT_REFUSED, type JiraIssueChange, type JiraIssueRecord, type RemoteJiraIssue } from '@/shared/jira'
import { KeyedQueue } from '@/shared/timing'
import type { IntegrationContext } from '../IntegrationContext'
import { readWhenBack } from '../readWhenBack'
import { VaultRecords } from '../VaultRecords'
import { connectJira } from './connectJira'
import { failureText, isInDoubt, isLate, JiraFailure, UNREACHABLE, type JiraAccess } from './JiraAccess'
import type { JiraController } from './JiraController'
import { StoredIntegration } from './StoredIntegration'
import { editableProperties, toJiraEdit } from './toJiraEdit'

/** Milliseconds. An edit can take three requests, and one that we give up on may still be done. */
const EDIT_TIMEOUT = 100_000
const NO_ANSWER = 'Jira did not answer in time.'
const LATE = 'Jira has not answered yet. The next update shows whether it has taken the change.'
/** Milliseconds that Jira gets for an edit on which it was late. */
const PATIENCE = 2 * 60_000

/** Takes the edits of issues to Jira, those of one issue in their order, and takes back what is refused there. */
export class IssueEdits {
  private readonly turns = new KeyedQueue()
  /** How an issue last was at Jira, while edits of it wait. Each edit by itself knows only the state before it. */
  private readonly confirmed = new Map<string, JiraIssueRecord>()
  /** Issues with an edit that got no answer, while later edits wait. */
  private readonly unanswered = new Set<string>()
  /** By issue: when we gave up waiting for an answer, and what Jira may still change. Later edits do not settle that. */
  private readonly late = new Map<string, { since: number; wanted: Partial<JiraIssueRecord['properties']> }>()

  constructor(
    private readonly context: IntegrationContext,
    private readonly access: JiraAccess,
  ) {}

  /** Only after the last edit Jira's answer is stored as it is. Earlier, it would hide the edits that wait. */
  save(change: JiraIssueChange): Promise<void> {
    const { integration, record, old } = change
    const { key, properties } = record
    const changes = pick(properties, differences(record, old))
    return this.turns.run(record.id, async isLast => {
      let confirmed = this.confirmed.get(record.id) ?? old
      const stored = new StoredIntegration(this.context, integration)
      await stored.beginEdit(record.id)
      const controller = await connectJira(this.context, this.access, integration)
      let isSettled = !this.unanswered.delete(record.id)
      try {
        if (!controller) throw new JiraFailure(UNREACHABLE)
        const edit = { ...toJiraEdit(change), key }
        const issue = await this.access.ask(controller.stored, 'jira integration save issue', edit, EDIT_TIMEOUT)
        confirmed = record
        const late = this.late.get(record.id)
        if (late) late.wanted = omit(late.wanted, Object.keys(changes))
        if (isLast()) {
          const saved = await controller.settleIssue(properties.project, issue)
          if (!isSettled && !late && saved && differences(record, saved).length > 0) this.tellRefusal(record, NO_ANSWER)
          isSettled = true
        }
      } catch (error) {
        if (isLate(error)) {
          const wanted = { ...this.late.get(record.id)?.wanted, ...changes }
          this.late.set(record.id, { since: Date.now(), wanted })
          this.tellRefusal(record, LATE, true)
          isSettled = false
          return
        }
        const issue =
          controller && (await readWhenBack(() => controller.getIssue(key), isInDoubt).catch(() => undefined))
        const saved = controller && issue ? await this.storeBelowWaiting(controller, record, issue, isLast) : undefined
        if (saved) confirmed = saved
        // Without an answer, Jira may have taken the edit. Then the next run finds out.
        const isAnswered = saved !== undefined || !controller || !isInDoubt(error)
        if (saved ? differences(record, saved).length > 0 : isAnswered) this.tellRefusal(record, failureText(error))
        if (!saved && isAnswered) await this.takeBack(change, confirmed)
        isSettled = saved !== undefined || (isSettled && isAnswered)
      } finally {
        if (isLast()) {
          this.confirmed.delete(record.id)
          if (isSettled && !this.late.has(record.id)) await stored.endEdit(record.id)
        } else {
          this.confirmed.set(record.id, confirmed)
          if (!isSettled) this.unanswered.add(record.id)
        }
      }
    })
  }

  /** Looks after edits without an answer, also of the run before. Otherwise they would pass for done. */
  async settleLeft(controller: JiraController): Promise<void> {
    const { edits = [] } = await controller.stored.readLoads()
    const isOpen = (edited: string) => Date.now() - (this.late.get(edited)?.since ?? 0) < PATIENCE
    const left = edits.filter(edited => !this.turns.has(edited) && !isOpen(edited))
    // This comes before the run stores the issues, since the person is told where the issue differs from their edit.
    await Promise.all(
      left.map(id =>
        this.settle(controller, id).catch((error: unknown) => console.warn(`Issue ${id} is still to be read`, error)),
      ),
    )
  }

  private settle(controller: JiraController, issueId: string): Promise<void> {
    return this.turns.run(issueId, async isLast => {
      const issues = this.issues(controller.stored)
      const edited = await issues.retrieve(issueId)
      const found = edited && (await controller.findIssue(edited.key))
      // A new edit has begun meanwhile, and will store the issue itself.
      if (!isLast()) return
      if (edited && !found) await issues.save({ id: issueId, isGone: true })
      if (edited && found) {
        const issue = await controller.settleIssue(edited.properties.project, found)
        const late = this.late.get(issueId)
        const expected = issue && late ? { ...issue, properties: { ...issue.properties, ...late.wanted } } : edited
        if (issue && differences(expected, issue).length > 0) this.tellRefusal(edited, NO_ANSWER)
      }
      this.late.delete(issueId)
      await controller.stored.endEdit(issueId)
    })
  }

  /** Stores an issue as Jira has it, but with what later edits have changed here and not yet there. */
  private async storeBelowWaiting(
    controller: JiraController,
    record: JiraIssueRecord,
    issue: RemoteJiraIssue,
    isLast: () => boolean,
  ): Promise<JiraIssueRecord | undefined> {
    const issues = this.issues(record)
    const shown = await issues.retrieve(record.id)
    const saved = await controller.settleIssue(record.properties.project, issue)
    const waiting = shown && !isLast() ? pick(shown.properties, differences(shown, record)) : {}
    if (saved && Object.keys(waiting).length > 0)
      await issues.save({ id: saved.id, properties: { ...saved.properties, ...waiting } })
    return saved
  }

  private tellRefusal({ key }: JiraIssueRecord, reason: string, isOpen = false): void {
    this.context.emit('appEvents', 'emit', { event: JIRA_EDIT_REFUSED, data: { key, reason, isOpen } })
  }

  /** Takes an edit back when Jira cannot tell how the issue is. Other edits of it are taken back in their turn. */
  private async takeBack({ record, old }: JiraIssueChange, confirmed: JiraIssueRecord): Promise<void> {
    const issues = this.issues(record)
    const stored = await issues.retrieve(record.id)
    if (!stored) return
    const restored = Object.fromEntries(differences(record, old).map(name => [name, confirmed.properties[name]]))
    await issues.save({ id: record.id, properties: { ...stored.properties, ...restored } })
  }

  private issues({ vaultId }: { vaultId: string }): VaultRecords<JiraIssueRecord> {
    return new VaultRecords(this.context, 'integrationsData', vaultId)
  }
}

/** What can be edited, and is not the same in both. */
function differences({ properties: a }: JiraIssueRecord, { properties: b }: JiraIssueRecord) {
  // Jira has the labels in an order of its own.
  const textOf = (value: unknown) => String([value].flat().sort())
  return editableProperties.filter(name => textOf(a[name]) !== textOf(b[name]))
}
