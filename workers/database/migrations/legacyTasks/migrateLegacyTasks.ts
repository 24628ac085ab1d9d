import type { MigrationStep } from '../migrationRegistry'

/** Every new vault passes here, and only old ones need the migrator's code. */
export const migrateLegacyTasks: MigrationStep = async (vaultId, context) => {
  if ((await context.$deviceService.Tasks.list(vaultId)).length === 0) return
  const { Migrator } = await import('./Migrator')
  const migrator = new Migrator(vaultId, context)
  await migrator.initialize()
  await migrator.run()
}
