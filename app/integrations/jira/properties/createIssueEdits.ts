/*
 * Offers the status, priority, assignee and labels of one Jira issue for editing, all in the same
 * shape. Items, values and edits are worked out from the stored record at the moment they are
 * asked for, so an edit builds on what arrived while a list was open. The returned change makes
 * the edit and announces it if something was written. Calling change on an entry of choices edits
 * without a notification, and showUpdate is there for that case.
 */
import { xor } from 'lodash-es'
import { getStatusProperties, unknownStatus } from '@/entities/jira/statusProperties'
import type { AppServices } from '@/services'
import {
  createId,
  JiraEntityType,
  parseId,
  type JiraIssueProperties,
  type JiraIssueRecord,
  type JiraPriorityRecord,
  type JiraUserRecord,
} from '@/shared/jira'
import { useIntegrationDataStore } from '@/store'
import type { TrackingAction, TrackingActionSource } from '@/tracking'
import MiscNotification from '@/ui/notifications/MiscNotification.vue'
import { joinChoices, type SelectItem, type SelectValue } from '@/ui/select/selectItem'
import { assigneeChoices } from './assigneeChoices'
import { statusChoices } from './statusChoices'

/** What can be changed of an issue, with its title. */
export const issueProperties = { status: 'Status', priority: 'Priority', assignee: 'Assignee', labels: 'Labels' }
/**
 * Comes from the keys of the titles, so a property added there does not compile until choices has
 * an entry for it.
 */
export type IssueProperty = keyof typeof issueProperties

/** What a list needs to show a property and change it. */
interface PropertyChoice {
  items(): SelectItem[]
  value(): SelectValue
  /** Answers whether anything was changed. For labels, `offered` are those with which the list was opened. */
  change(value: SelectValue, offered?: SelectValue): boolean
}

/** What the person can change in an issue. The change is made in the record, and the worker then takes it to Jira. */
export function createIssueEdits(
  { entities, notification, tracking }: AppServices,
  issue: () => JiraIssueRecord,
  source: TrackingActionSource,
) {
  const { jira } = entities
  const properties = () => (jira.getById(issue().id) ?? issue()).properties

  function write(changes: Partial<JiraIssueProperties>, action: TrackingAction): true {
    // The properties are passed whole, with the changes laid over the present ones. Nothing waits
    // for the update, so a caller that gets true knows only that it was started.
    void useIntegrationDataStore().update({ id: issue().id, properties: { ...properties(), ...changes } })
    tracking.trackEventV2('Jira', { action, source })
    return true
  }

  function statusesByEntity() {
    const { status: id, transitions } = properties()
    // The current status is needed even without a record, since statusChoices keeps its id from
    // being given to a transition that leads elsewhere.
    return statusChoices(transitions, jira.getStatusById(id)?.status ?? { ...unknownStatus, id: parseId(id).entityId })
  }

  function changeStatus(chosen: SelectValue): boolean {
    // Say the issue has status 1 and transition 21 leads to status 3, both named Doing. The list
    // offers this under id 3; choosing it finds transition 21, and the record gets the full id of
    // status 3 along with that transition.
    const { transition } = statusesByEntity().find(({ id }) => id === chosen) ?? {}
    const status = transition && createId(issue().id, transition.to.id, JiraEntityType.STATUS)
    // The entry for the present status usually has no transition, and choosing it changes nothing.
    if (!transition || status === properties().status) return false
    return write({ status, transition: { id: transition.id } }, 'Change Status')
  }

  function changeAssignee(accountId: SelectValue): boolean {
    if (!accountId) return write({ assignee: null, assigneeObj: null }, 'Change Assignee')
    // The list works with bare account ids, while user records are stored under an id that is
    // built from the issue, the account and the type.
    const record = jira.getById<JiraUserRecord>(createId(issue().id, String(accountId), JiraEntityType.USER))
    return record ? write({ assignee: record.id, assigneeObj: record.user }, 'Change Assignee') : false
  }

  function changePriority(id: SelectValue): boolean {
    if (!id) return write({ priority: null }, 'Change Priority')
    const record = jira.getById<JiraPriorityRecord>(String(id))
    return record ? write({ priority: record.id, priorityObj: record }, 'Change Priority') : false
  }

  function changeLabels(chosen: SelectValue, offered?: SelectValue): boolean {
    const now = properties().labels ?? []
    // The labels are read again at this point, so joinChoices gets those of now beside those the
    // list was opened with. If the caller does not pass the latter, the present ones count as
    // both.
    const labels = joinChoices(now, offered ?? now, chosen).map(String)
    // Compares as sets, so the same labels in another order are no change.
    return xor(labels, now).length > 0 && write({ labels }, 'Change Labels')
  }

  const choices: Record<IssueProperty, PropertyChoice> = {
    status: {
      items: () =>
        statusesByEntity().map(({ id, label, statusId }) => ({
          id,
          label,
          icon: getStatusProperties(jira.getStatusFor(issue().id, statusId)?.status),
        })),
      // The bare id, since statusChoices uses it for the entry of the present status. The full id
      // would select nothing.
      value: () => parseId(properties().status).entityId,
      change: changeStatus,
    },
    priority: {
      items: () => jira.getPriorities().map(({ id, name, iconUrl }) => ({ id, label: name, img: iconUrl, alt: name })),
      value: () => properties().priority,
      change: changePriority,
    },
    assignee: {
      items: () => assigneeChoices(jira.getAssignees(jira.getById(issue().id) ?? issue())),
      // Null selects the entry No Assignee. It also results when the assignee's user record is not
      // in the store.
      value: () => jira.getById<JiraUserRecord>(properties().assignee)?.user.accountId ?? null,
      change: changeAssignee,
    },
    labels: {
      items: () =>
        [...new Set(jira.getIssues().flatMap(other => other.properties.labels ?? []))].map(id => ({ id, label: id })),
      value: () => properties().labels ?? [],
      change: changeLabels,
    },
  }

  function showUpdate(property: IssueProperty): void {
    const displayText = `${issueProperties[property]} of ${issue().key} updated`
    notification.show({ component: MiscNotification, bind: { displayText }, subject: issue().key })
  }

  function change(property: IssueProperty, value: SelectValue, offered?: SelectValue): void {
    // Only the labels make use of `offered`; the other entries ignore it.
    if (choices[property].change(value, offered)) showUpdate(property)
  }

  return { choices, change, showUpdate }
}
