import type { WorkerContext } from '../context'

/** The repositories whose records have files: folders before what lies in them. */
export function filedRepositories({ $deviceService }: WorkerContext) {
  const { Projects, Images, Documents, Events } = $deviceService
  return [Projects, Images, Documents, Events]
}

/** Makes up for every file write that a crash or a missing disk has prevented. */
export async function settleOwedWrites(context: WorkerContext, vaultId: string): Promise<void> {
  for (const repository of filedRepositories(context)) await repository.files.settleAll(vaultId)
}
