import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'

/**
 * Counts the saved pages whose files are still being written. The application waits for them before it ends, so that
 * another program that opens such a file then finds the whole page.
 */
export class FilesOnTheWay {
  private count = 0

  constructor(private readonly services: AppServices) {}

  get areWritten(): boolean {
    return this.count === 0
  }

  async follow(vaultId: string, id: string): Promise<void> {
    const { database } = this.services.workers
    this.count++
    try {
      const request = { vaultId, payload: { vaultId, id }, callerContext: 'store/document follow file' }
      await database.invoke(DatabaseOperation.AWAIT_FILE, request)
    } catch (error) {
      console.error(`Nobody knows whether the file of page ${id} is written`, error)
    } finally {
      this.count--
    }
  }
}
