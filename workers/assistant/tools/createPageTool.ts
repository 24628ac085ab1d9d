import { firstText } from '@/shared/assistant/VaultItem'
import { TOLD_TO_ALL } from '@/shared/records'
import type { AssistantContext } from '../AssistantContext'
import { cleanPage } from '../withoutOutsideContent'
import type { Tool } from './AssistantToolRegistry'

/** Makes a page at the top of the vault. The model hears of it only when it is stored. */
export function createPageTool(context: AssistantContext): Tool {
  return async (vaultId, args) => {
    const title = firstText(args, 'title') ?? ''
    const entity = [{ vaultId, content: firstText(args, 'content') ?? '' }]
    const [html = '<p></p>'] = await context.invoke('utils', 'utils parse md to html', { vaultId, entity })

    const id = crypto.randomUUID()
    const now = new Date().toISOString()
    const page = { id, vaultId, title, content: cleanPage(html), dailyDoc: null, projectId: null }
    const saved = await context.invoke('database', 'database save', {
      table: 'documents',
      vaultId,
      // This id is nobody's, so the window takes the page for news and shows it.
      payload: { vaultId, entity: { ...page, createdAt: now, updatedAt: now }, meta: { clientId: TOLD_TO_ALL } },
    })
    if (saved.id !== id) throw new Error(`Page ${id} was not saved`)
    return { metadata: { open: args.open === true }, content: { id, title }, ids: [id] }
  }
}
