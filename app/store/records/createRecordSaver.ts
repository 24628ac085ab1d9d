import type { AppServices } from '@/services'
import { PageSaver } from '../document/PageSaver'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { Change } from './changes'
import { tellFailure } from './tellFailure'

/**
 * Saves the changes of small records, those of one record one after another. What the database does not take is tried
 * again, under anything newer, and the person is told.
 */
export function createRecordSaver<Row extends { id: string }>(
  services: Pick<AppServices, 'serviceRegistry'>,
  /** The configuration has no vault, and an empty id in its place. */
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
    /** Resolves when the change is stored, or is left for another attempt. */
    save(vaultId: string, fields: Change<Row>): Promise<void> {
      saver.save({ vaultId, fields, uncommitted: [], stampsUpdate: false })
      return saver.flush(fields.id)
    },
    /** What the database does not have yet. */
    unstored: (id: string): Change<Row> | undefined => saver.unstored(id),
    /** For records that are gone: storing them would bring them back. */
    discard: (ids: readonly string[]): void => saver.discard(({ fields }) => ids.includes(fields.id)),
  }
}
