import type { Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import type { ConversionContext } from '../ConversionContext'
import { writeStoredElement } from './writeStoredElement'

/** An issue is written by its key, `[[jira:ABC-12]]`. One that is not known here keeps its element with the id. */
export function writeIssueBlock(block: Node, { storage, vaultId }: ConversionContext): string {
  const id = String(block.attrs.id ?? '')
  if (!id) return ''
  const issue = storage.getById(vaultId, EntityType.INTEGRATION_DATA, id)
  return issue?.key ? `[[jira:${issue.key}]]` : writeStoredElement(block)
}
