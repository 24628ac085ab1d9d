import { isEqual, pick } from 'lodash-es'
import { JiraEntityType, type JiraIssueRecord } from '@/shared/jira'
import { ChangeType, type ChangeRecord, type IntegrationData } from '@/shared/records'
import type { WorkerContext } from '../../context'

const editable = ['transition', 'assignee', 'priority', 'labels'] as const

/** Has the integrations worker send to Jira what the window has changed of an issue. */
export async function followJiraIssue(
  { $deviceService, emit }: WorkerContext,
  vaultId: string,
  change: ChangeRecord<IntegrationData>,
): Promise<void> {
  if (change.type !== ChangeType.UPDATE || !change.key.startsWith(`${JiraEntityType.ISSUE}/`)) return
  const { obj: record, oldObj: old } = change as ChangeRecord<JiraIssueRecord>
  if (!record?.properties || !old?.properties) return

  const differs = (name: keyof typeof old.properties) => !isEqual(record.properties[name], old.properties[name])
  // The transition of an earlier edit stays in the properties, and the next change of status may use the same one. So
  // it is the status that tells.
  const changed = editable.filter(name =>
    name === 'transition' ? record.properties.transition && differs('status') : differs(name),
  )
  if (changed.length === 0) return

  const integration = await $deviceService.Integrations.retrieve(vaultId, record.integrationId)
  const mods = { properties: pick(record.properties, changed) }
  if (integration) emit('integrations', 'jira integration save issue', { integration, record, mods, old })
}
