import { difference, isEqual } from 'lodash-es'
import { remoteIdOf, type LinearIssueRecord, type LinearIssueUpdate } from '@/shared/linear'

export type IssueField = 'state' | 'priority' | 'assignee' | 'project' | 'cycle' | 'labels'
export type FieldValue = LinearIssueRecord[IssueField]

interface Issues {
  read(id: string, field: IssueField): FieldValue | undefined
  show(id: string, field: IssueField, value: FieldValue): void
  /** Whether Linear took it. */
  send(id: string, update: LinearIssueUpdate): Promise<boolean>
}

/** The changes of one field of one issue that are under way. */
interface Line {
  /** What Linear has, as far as we know. */
  confirmed: FieldValue
  last?: Promise<boolean>
}

/** Shows a change at once, sends the changes of a field in their order, and takes back what Linear refuses. */
export class IssueChanges {
  private readonly lines = new Map<string, Line>()

  constructor(private readonly issues: Issues) {}

  async change(id: string, field: IssueField, value: FieldValue): Promise<boolean> {
    const shown = this.issues.read(id, field)
    if (shown === undefined || isEqual(shown, value)) return true
    this.issues.show(id, field, value)

    const key = `${id} ${field}`
    const line = this.lines.get(key) ?? { confirmed: shown }
    this.lines.set(key, line)
    const turn = (line.last = this.send(line, id, field, value))
    const isTaken = await turn
    if (line.last !== turn) return isTaken

    this.lines.delete(key)
    // A load that began before this change may have brought the old value back. Then what Linear has now is shown
    // again. Any other value is somebody's newer one, and stays.
    if (isEqual(this.issues.read(id, field), isTaken ? shown : value)) this.issues.show(id, field, line.confirmed)
    return isTaken
  }

  private async send(line: Line, id: string, field: IssueField, value: FieldValue): Promise<boolean> {
    await line.last
    const isTaken = await this.issues.send(id, serializeUpdatePayload(field, value, line.confirmed)).catch(() => false)
    if (isTaken) line.confirmed = value
    return isTaken
  }
}

/** Labels go as a difference: others may have added some meanwhile. */
function serializeUpdatePayload(field: IssueField, value: FieldValue, before: FieldValue): LinearIssueUpdate {
  if (Array.isArray(value)) {
    const former = Array.isArray(before) ? before : []
    return {
      addedLabelIds: difference(value, former).map(remoteIdOf),
      removedLabelIds: difference(former, value).map(remoteIdOf),
    }
  }
  const id = value && remoteIdOf(value)
  return field === 'priority' ? { priority: Number(id) } : { [`${field}Id`]: id }
}
