import type { Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import type { ConversionContext } from '../ConversionContext'

/** An issue is linked by its key. One that is not known here keeps its element, or it would be gone. */
export function writeIssueBlock(block: Node, { storage, vaultId }: ConversionContext): string {
  const { id, key } = block.attrs as { id: string; key: string }
  if (!id) return ''
  const issue = storage.getById(vaultId, EntityType.INTEGRATION_DATA, id)
  if (issue?.key) return `[[jira:${issue.key}]]`
  return `<jira-issue id="${escapeAttribute(id)}" key="${escapeAttribute(key)}"></jira-issue>`
}
