import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'

/**
 * The files of saved pages that the database still writes. The application ends after them: whoever then opens a page
 * in another program finds all of it.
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
