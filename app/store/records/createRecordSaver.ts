import type { AppServices } from '@/services'
import { PageSaver } from '../document/PageSaver'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { Change } from './changes'
import { tellFailure } from './tellFailure'

/**
 * Saves the changes of small records such as settings, one after another for each record. If the database refuses a
 * change, the person is told and the change is tried again; what was changed meanwhile wins over it.
 */
export function createRecordSaver<Row extends { id: string }>(
  services: Pick<AppServices, 'serviceRegistry'>,
  /** `vaultId` is empty for records that belong to no vault, such as the settings of the application. */
  store: (vaultId: string, change: Change<Row>) => Promise<void>,
) {
  const saver = new PageSaver<Row>({
    commit: () => {},
    async store({ vaultId, fields }) {
      const isVaultGone = vaultId !== '' && !useKnownVaults().byId(vaultId)
      if (!isVaultGone) await store(vaultId, fields)
    },
    remember: () => {},
    onFailure(id, error) {
      console.error(`Record ${id} could not be saved`, error)
      tellFailure(services, 'A change could not be saved. It is tried again for as long as this window is open.')
    },
  })

  return {
    /** Resolves after the first attempt, also when that failed and another will follow. */
    save(vaultId: string, fields: Change<Row>): Promise<void> {
      saver.save({ vaultId, fields, uncommitted: [], stampsUpdate: false })
      return saver.flush(fields.id)
    },
    /** The changes of a record that are not stored yet. */
    unstored: (id: string): Change<Row> | undefined => saver.unstored(id),
    /** For deleted records: storing their last changes would bring them back. */
    discard: (ids: readonly string[]): void => saver.discard(({ fields }) => ids.includes(fields.id)),
  }
}
