import type { AssistantAccess } from '../bus/requests/assistant'

/** The record that counts. Each device may have made one before it knew of the others: then the person's own key does. */
export function findActiveAccess<Row extends { data?: Partial<AssistantAccess> }>(records: Row[]): Row | undefined {
  const active = records.filter(({ data }) => data?.isActive)
  return active.find(({ data }) => data?.type === 'custom') ?? active[0]
}
