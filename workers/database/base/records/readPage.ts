import type { TableReader } from '../../layer/Table'

/** The rows behind an id. The filter comes before the limit, so every page but the last is full. */
export async function readPage<Row extends { id: string }>(
  table: TableReader<Row>,
  after: string | null,
  limit: number,
  filter: (row: Row) => boolean = () => true,
): Promise<Row[]> {
  const page: Row[] = []
  for (let cursor = after; page.length < limit;) {
    const rows = await table.listSingly({ after: cursor, limit })
    page.push(...rows.filter(filter))
    if (rows.length < limit) break
    cursor = rows.at(-1)!.id
  }
  return page.slice(0, limit)
}
