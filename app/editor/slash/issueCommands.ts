import { useIntegrationStore, useVaultStore } from '@/store'
import { GithubIcon, JiraIcon, LinearIconRound } from '@/ui/icons'
import type { SlashCommand } from './slashCommands'

const isInCloud = () => !useVaultStore().isActiveLocal

export const issueCommands: SlashCommand[] = [
  { name: 'Jira Issue', icon: JiraIcon, isOffered: isInCloud, ...searchIn('jira') },
  { name: 'Linear Issue', icon: LinearIconRound, ...searchIn('linear') },
  { name: 'Github Link', icon: GithubIcon, isOffered: isInCloud, ...searchIn('github') },
]

/** Without an account there is nothing to search in: the way leads to where it is connected. */
function searchIn(tracker: 'jira' | 'linear' | 'github'): Pick<SlashCommand, 'node' | 'handler'> {
  const node = `${tracker}-search`
  return {
    node,
    handler({ editor, range, context }) {
      const isConnected = useIntegrationStore().byType(tracker).length > 0
      if (isConnected) return editor.commands.insertContentAt(range, { type: node, attrs: { type: 'inline' } })
      const source = tracker === 'linear' ? undefined : 'Editor Autocomplete'
      return context.services.utils.navigation.openSettings(`${tracker}-integration`, source)
    },
  }
}
