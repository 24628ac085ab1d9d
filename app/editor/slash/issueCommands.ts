import { useIntegrationStore, useVaultStore } from '@/store'
import { GithubIcon, JiraIcon, LinearIconRound } from '@/ui/icons'
import type { SlashCommand } from './slashCommands'

export const issueCommands: SlashCommand[] = [
  { name: 'Jira Issue', icon: JiraIcon, ...searchIn('jira') },
  { name: 'Linear Issue', icon: LinearIconRound, ...searchIn('linear') },
  { name: 'Github Link', icon: GithubIcon, ...searchIn('github') },
]

/**
 * A local vault has no accounts, so nothing is offered there. If the account is not connected yet, the command opens
 * the settings in which it can be.
 */
function searchIn(tracker: 'jira' | 'linear' | 'github'): Pick<SlashCommand, 'node' | 'isOffered' | 'handler'> {
  const node = `${tracker}-search`
  return {
    node,
    isOffered: () => !useVaultStore().isActiveLocal,
    handler({ editor, range, context }) {
      const isConnected = useIntegrationStore().byType(tracker).length > 0
      if (isConnected) return editor.commands.insertContentAt(range, { type: node, attrs: { type: 'inline' } })
      const source = tracker === 'linear' ? undefined : 'Editor Autocomplete'
      return context.services.utils.navigation.openSettings(`${tracker}-integration`, source)
    },
  }
}
