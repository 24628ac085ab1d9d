import { computed } from 'vue'
import { isEqual } from 'lodash-es'
import { useServices } from '@/services'
import { filterIssuesByView, type LinearViewDefinition, type LinearViewFilter } from '@/shared/linear'
import { identifierWidthOf } from '../row/identifierWidthOf'

interface Conditions {
  teams: string[]
  filters: LinearViewFilter[]
}

/**
 * The issues that belong to a view. They are not looked for again when only the layout of the view changes, and when
 * one issue changes, the others stay the same objects.
 */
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
