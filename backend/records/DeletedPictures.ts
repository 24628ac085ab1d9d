import { setImmediate as answerOthers } from 'node:timers/promises'
import { createTurns } from '@/shared/timing/createTurns'
import type { Storage } from '../storage/Storage'

/** A vault with the same id can have the picture again by now. */
const withoutRecord = `NOT EXISTS (
  SELECT 1 FROM records WHERE userId = imageBytes.userId AND vaultId = imageBytes.vaultId AND kind = 'images'
    AND id = imageBytes.id AND isDeleted = 0)`

/**
 * The bytes of pictures whose records have gone with a vault or an account. They are overwritten on the disk, which can
 * take minutes. So one goes after the other, and others are answered in between.
 */
export class DeletedPictures {
  private readonly inTurn = createTurns()

  constructor(private readonly storage: Storage) {}

  /** Called at a start: the last one may have ended before all were gone. */
  eraseAll(): void {
    const users = this.storage.all<{ userId: string }>('SELECT DISTINCT userId FROM imageBytes')
    for (const { userId } of users) this.erase(userId)
  }

  erase(userId: string): void {
    this.inTurn(() => this.eraseInTurn(userId)).catch((error: unknown) =>
      console.error('Deleted pictures are still on the disk, and go with the next start', error),
    )
  }

  private async eraseInTurn(userId: string): Promise<void> {
    await answerOthers()
    if (!this.storage.isOpen) return
    const rows = this.storage.all<{ rowid: number }>(
      `SELECT rowid FROM imageBytes WHERE userId = ? AND ${withoutRecord}`,
      userId,
    )
    for (const { rowid } of rows) {
      this.storage.run(`DELETE FROM imageBytes WHERE rowid = ? AND ${withoutRecord}`, rowid)
      await answerOthers()
      if (!this.storage.isOpen) return
    }
  }
}
