import { computed } from 'vue'
import { isEqual } from 'lodash-es'
import { useServices } from '@/services'
import { filterIssuesByView, type LinearViewDefinition, type LinearViewFilter } from '@/shared/linear'
import { identifierWidthOf } from '../row/identifierWidthOf'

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
  const identifierWidth = computed(() => identifierWidthOf(members.value))

  return { members, identifierWidth }
}
