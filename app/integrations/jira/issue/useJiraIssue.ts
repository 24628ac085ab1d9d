/*
 * Gives a view one Jira issue with its ids resolved, and the lists and functions for editing it.
 * The computed values follow the ids in the issue's properties to records in the Jira store. An
 * edit goes from change to the matching entry of choices, which checks what was chosen and hands
 * the new properties to write. A notification follows only if that entry answers true. The issue
 * comes in as a function, so that each read gets the one that is current then.
 */
import { xor } from 'lodash-es'
import { computed } from 'vue'
import { getStatusProperties, unknownStatus } from '@/entities/jira/statusProperties'
import { useServices } from '@/services'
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
import { idsOf, type SelectItem, type SelectValue } from '@/ui/select/selectItem'
import { assigneeChoices } from './assigneeChoices'
import { statusChoices } from './statusChoices'

export type IssueProperty = 'status' | 'priority' | 'assignee' | 'labels'

/** What a list needs to show a property and change it. */
export interface PropertyChoice {
  title: string
  items(): SelectItem[]
  value(): SelectValue
  /** Answers whether it wrote anything. */
  change(value: SelectValue): boolean
}

/** One issue with what its ids stand for, and its edits. They change the record; the run takes that to Jira. */
export function useJiraIssue(issue: () => JiraIssueRecord, source: TrackingActionSource) {
  const { entities, notification, tracking } = useServices()
  const { jira } = entities
  // Edits start from the stored record, which may be newer than the one the caller holds. The
  // caller's serves only where the store has none.
  const properties = () => (jira.getById(issue().id) ?? issue()).properties

  const status = computed(() => jira.getStatusById(issue().properties.status)?.status)
  const priority = computed(() => jira.getById<JiraPriorityRecord>(issue().properties.priority))
  const assignee = computed(() => jira.getById<JiraUserRecord>(issue().properties.assignee)?.user)
  const labels = computed(() => issue().properties.labels ?? [])

  function write(changes: Partial<JiraIssueProperties>, action: TrackingAction): true {
    // All present properties are spread beneath the changes, so an edit of the labels carries the
    // status and the rest along. The update is not awaited: the true below means that the change
    // was handed over, not that it has been stored.
    void useIntegrationDataStore().update({ id: issue().id, properties: { ...properties(), ...changes } })
    tracking.trackEventV2('Jira', { action, source })
    return true
  }

  function statusesByEntity() {
    const { status: id, transitions } = properties()
    // If the status has no record, an unknown one with the bare id stands in, so statusChoices
    // gets a current status in either case.
    return statusChoices(transitions, jira.getStatusById(id)?.status ?? { ...unknownStatus, id: parseId(id).entityId })
  }

  function changeStatus(chosen: SelectValue): boolean {
    const { transition } = statusesByEntity().find(({ id }) => id === chosen) ?? {}
    // The chosen id is that of a list entry and need not be a status id, so the new status is
    // taken from the target of the entry's transition.
    const status = transition && createId(issue().id, transition.to.id, JiraEntityType.STATUS)
    // An entry without a transition leads nowhere, and a transition can also end in the status the
    // issue already has. Neither is written, so neither is tracked or announced.
    if (!transition || status === properties().status) return false
    return write({ status, transition: { id: transition.id } }, 'Change Status')
  }

  function changeAssignee(accountId: SelectValue): boolean {
    if (!accountId) return write({ assignee: null, assigneeObj: null }, 'Change Assignee')
    const record = jira.getById<JiraUserRecord>(createId(issue().id, String(accountId), JiraEntityType.USER))
    // For an account without a user record nothing is written, and the false keeps change from
    // announcing an update.
    return record ? write({ assignee: record.id, assigneeObj: record.user }, 'Change Assignee') : false
  }

  function changePriority(id: SelectValue): boolean {
    if (!id) return write({ priority: null }, 'Change Priority')
    const record = jira.getById<JiraPriorityRecord>(String(id))
    return record ? write({ priority: record.id, priorityObj: record }, 'Change Priority') : false
  }

  function changeLabels(chosen: SelectValue): boolean {
    const labels = idsOf(chosen).map(String)
    // The order of labels does not count: a, b against b, a leaves xor empty and writes nothing,
    // while a against a, b leaves b and writes. Missing labels compare as an empty list.
    return xor(labels, properties().labels).length > 0 && write({ labels }, 'Change Labels')
  }

  const choices: Record<IssueProperty, PropertyChoice> = {
    status: {
      title: 'Status',
      items: () =>
        statusesByEntity().map(({ id, label, statusId }) => ({
          id,
          label,
          icon: getStatusProperties(jira.getStatusFor(issue().id, statusId)?.status),
        })),
      value: () => parseId(properties().status).entityId,
      change: changeStatus,
    },
    priority: {
      title: 'Priority',
      items: () => jira.getPriorities().map(({ id, name, iconUrl }) => ({ id, label: name, img: iconUrl, alt: name })),
      value: () => properties().priority,
      change: changePriority,
    },
    assignee: {
      title: 'Assignee',
      items: () => assigneeChoices(jira.getUsers(issue().id)),
      value: () => assignee.value?.accountId ?? null,
      change: changeAssignee,
    },
    labels: {
      title: 'Labels',
      // Offers the labels found on any stored issue, each once. A label has no record of its own,
      // so its text is also its id.
      items: () =>
        [...new Set(jira.getIssues().flatMap(other => other.properties.labels ?? []))].map(id => ({ id, label: id })),
      value: () => properties().labels ?? [],
      change: changeLabels,
    },
  }

  function showUpdate(property: IssueProperty): void {
    const displayText = `${choices[property].title} of ${issue().key} updated`
    notification.show({ component: MiscNotification, bind: { displayText } })
  }

  function change(property: IssueProperty, value: SelectValue): void {
    if (choices[property].change(value)) showUpdate(property)
  }

  return { status, priority, assignee, labels, choices, change, showUpdate }
}
