import { omit } from 'lodash-es'
import type { Image, Vault } from '@/shared/records'
import type { BaseIndexedDB, Fields } from '../base/BaseIndexedDB'
import type { WorkerContext } from '../context'

type Row = { id: string }

const AT_ONCE = 50
const anyId = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi

/** Copies a vault with all that it holds. The copy has no files: a deletion in it would reach those of the original. */
export async function mirrorVault(context: WorkerContext, vault: Vault): Promise<void> {
  const { $deviceService } = context
  const { Projects, Events, GoogleCalendarEventsIndexedDB: googleEvents, Integrations, Documents } = $deviceService
  const { Views, Images } = $deviceService
  const tables = [Projects, Events, googleEvents, Integrations, Views, Documents, Images]
  const repositories = tables as BaseIndexedDB<Row>[]

  const copied = await Promise.all(repositories.map(repository => readTable(repository, vault.id)))
  const newIds = new Map([[vault.id, crypto.randomUUID()]])
  for (const { id } of copied.flat()) if (id.match(anyId)?.[0] === id) newIds.set(id, crypto.randomUUID())

  const copy = mirrorRecord({ ...vault, name: `${vault.name} copy` }, newIds)
  // An id that is not ours, so that the window is told. It is not told of changes under our own id, which it has made
  // itself.
  const clientId = crypto.randomUUID()
  await $deviceService.Vaults.save('', copy, { clientId })
  await $deviceService.vaults.require(copy.id)

  for (const [index, repository] of repositories.entries()) {
    const records = copied[index]!
    const isImages = repository.tableName === Images.tableName
    for (let start = 0; start < records.length; start += AT_ONCE) {
      const slice = records.slice(start, start + AT_ONCE)
      const whole = isImages ? await withBytes(context, vault.id, slice as Image[]) : slice
      await repository.saveBulk(
        copy.id,
        whole.map(record => mirrorRecord(record, newIds)),
        { clientId },
      )
    }
  }
}

/** Reads the table itself, since `Events.list` puts together the events of several tables. */
async function readTable(repository: BaseIndexedDB<Row>, vaultId: string): Promise<Row[]> {
  return repository.open(vaultId, await repository.table(vaultId).list())
}

/**
 * Replaces all ids in a record, also those of parents, folders and owners, and those in the links and images of a page.
 * What is published stays that of the original.
 */
function mirrorRecord<Record extends Row>(record: Record, newIds: Map<string, string>): Fields<Record> {
  const own = { filepath: undefined, isOnDisk: undefined, sharingUuid: undefined }
  const text = JSON.stringify({ ...record, ...own })
  return JSON.parse(text.replace(anyId, id => newIds.get(id) ?? id)) as Fields<Record>
}

/**
 * Reads the bytes from the file first, since another program may have changed it. The copy must not rely on bytes in
 * the cloud, which are deleted with the original.
 */
async function withBytes(context: WorkerContext, vaultId: string, images: Image[]): Promise<Image[]> {
  const { ImageData, Images } = context.$deviceService
  const copies = await Promise.all(
    images.map(async image => {
      const data = (await ImageData.readFromDisk(vaultId, image)) ?? (await Images.bytes.read(vaultId, image.id))
      return { ...omit(image, 'remoteUri', 'hasSealedBytes', 'sharedBy'), data }
    }),
  )
  if (copies.some(({ data }) => !data)) context.emit('toast', 'message', { message: 'Some images could not be copied' })
  return copies
}
