import { computed } from 'vue'
import { isEqual } from 'lodash-es'
import { useServices } from '@/services'
import { filterIssuesByView, type LinearViewDefinition, type LinearViewFilter } from '@/shared/linear'

interface Conditions {
  teams: string[]
  filters: LinearViewFilter[]
}

/** The issues that belong to a view. A change of its layout leaves them alone, and one of an issue all the others. */
export function useViewIssues(view: () => LinearViewDefinition) {
  const { linear } = useServices().entities
  const conditions = computed<Conditions>(previous => {
    const { teamId, filters } = view()
    const next = { teams: teamId ? [teamId] : (linear.getIntegration()?.data.teams ?? []), filters }
    return previous && isEqual(previous, next) ? previous : next
  })
  const deserialize = computed(() => linear.createDeserializer())

  const members = computed(() => {
    const { teams } = conditions.value
    const ofTeams = linear.linearIssues.filter(({ team }) => teams.includes(team))
    return filterIssuesByView(ofTeams, conditions.value).map(deserialize.value)
  })
  /** Pixels. */
  const identifierWidth = computed(
    () => 2 + 8 * members.value.reduce((most, { identifier }) => Math.max(most, identifier.length), 0),
  )

  return { members, identifierWidth }
}
