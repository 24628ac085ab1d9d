/*
 * Holds index news until a timer, a removal or news of another vault or index sends it on as one
 * message.
 */
import type { SearchIndex } from '@/shared/constants'
import type { DatabaseComms } from '../../context'

interface News {
  vaultId: string
  index: SearchIndex
  entity: { id: string; vaultId?: string }
}

/** Sends the search index one message for each commit, and not one for each of its records. */
export class SearchBatch {
  private news: News[] = []

  constructor(private readonly comms: Pick<DatabaseComms, 'emit'>) {}

  index(news: News): void {
    const [first] = this.news
    // A message has a single vaultId and index, those of its first entry.
    if (first && (first.vaultId !== news.vaultId || first.index !== news.index)) this.flush()
    if (this.news.push(news) === 1) setTimeout(() => this.flush())
  }

  remove(news: News): void {
    // Sent after the removal, waiting news of the same record could bring it back.
    this.flush()
    this.comms.emit('searchService', 'search remove', news)
  }

  private flush(): void {
    const { news } = this
    const [first] = news
    this.news = []
    // The timer of news that was already sent may find nothing left.
    if (!first) return
    const entity = news.length === 1 ? first.entity : news.map(({ entity }) => entity)
    this.comms.emit('searchService', 'search index', { ...first, entity })
  }
}
