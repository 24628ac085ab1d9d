import type { JiraStatus, JiraTransition } from '@/shared/jira'

export interface StatusChoice {
  id: string
  label: string
  statusId: string
  /** Absent for the status that the issue has now. */
  transition?: JiraTransition
}

/**
 * The statuses to which an issue can go. The ids of Jira's transitions can be the same as those of statuses, so each
 * choice keeps the transition that leads to it.
 */
export function statusChoices(transitions: JiraTransition[], current: Pick<JiraStatus, 'id' | 'name'>): StatusChoice[] {
  const choices: StatusChoice[] = []
  for (const transition of transitions) {
    const { name, to } = transition
    const isFree = (id: string) => !choices.some(choice => choice.id === id) && (id !== current.id || to.id === id)
    const id = [name === to.name ? to.id : transition.id, transition.id].find(isFree) ?? `transition-${transition.id}`
    choices.push({ id, label: name === to.name ? name : `${name} (${to.name})`, statusId: to.id, transition })
  }
  if (choices.some(({ id }) => id === current.id)) return choices
  return [...choices, { id: current.id, label: current.name, statusId: current.id }]
}
