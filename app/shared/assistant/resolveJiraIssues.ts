import { get } from 'lodash-es'
import { firstText, kindOf, type VaultItem } from './VaultItem'

const references = { assignee: 'user', reporter: 'user', status: 'status' }

/** Jira's issues name their people and their status by record ids. Here they get what those records say. */
export async function resolveJiraIssues(
  items: VaultItem[],
  listByIds: (ids: string[]) => Promise<{ id: string }[]>,
): Promise<VaultItem[]> {
  const idOf = (item: VaultItem, field: string) =>
    (kindOf(item) === 'jira' && firstText(item, `properties.${field}`)) || ''
  const ids = new Set(items.flatMap(item => Object.keys(references).flatMap(field => idOf(item, field) || [])))
  if (ids.size === 0) return items

  const records = new Map((await listByIds([...ids])).map(record => [record.id, record]))
  return items.map(item => {
    const resolved = Object.entries(references)
      .filter(([field]) => idOf(item, field))
      .map(([field, member]): [string, unknown] => [field, get(records.get(idOf(item, field)), member)])
    if (resolved.length === 0) return item
    return { ...item, properties: { ...(item.properties as object), ...Object.fromEntries(resolved) } }
  })
}
