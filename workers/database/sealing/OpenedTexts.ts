import { cloneDeep } from 'lodash-es'
import type { SealedRecord } from '@/shared/bus/requests/encryption'

/** Characters of sealed text: about one slice of a pull. */
const ROOM = 3_000_000

/** What was sealed or opened last. After one save, the indexes, the file and the cloud all ask for the same two texts. */
export class OpenedTexts {
  private readonly entries = new Map<string, { opensWith: string; value: object }>()
  private size = 0

  get(type: string, { encryptionKey, encryptedData }: SealedRecord): object | null {
    const entry = this.entries.get(encryptedData ?? '')
    return entry?.opensWith === type + encryptionKey ? cloneDeep(entry.value) : null
  }

  keep(type: string, { encryptionKey, encryptedData: text }: SealedRecord, value: object): void {
    if (!text || text.length > ROOM / 4 || this.entries.has(text)) return
    this.entries.set(text, { opensWith: type + encryptionKey, value: cloneDeep(value) })
    this.size += text.length
    for (const oldest of this.entries.keys()) {
      if (this.size <= ROOM) return
      this.entries.delete(oldest)
      this.size -= oldest.length
    }
  }
}
