import { copiedTaskId } from '@/shared/copiedTaskId'
import { readAttribute, taskElementPattern } from '@/shared/pageHtml/patterns'
import type { ImportTools } from './ImportTools'
import type { ReadPage } from './readPages'

/**
 * A repeating task has its id in the file. When somebody copies "Home.md" to "Copy.md", both files have the same id,
 * and the task in the copy needs a new one. Otherwise both would be one task.
 */
export class CopiedTasks {
  /** By task id: the file of the page that has the task. Null when that page has no file or came with this import. */
  private holders?: Promise<Map<string, string | null>>

  constructor(private readonly tools: ImportTools) {}

  /** Answers the contents of new pages, with new ids for the repeating tasks that other pages have already. */
  async separate(pages: readonly ReadPage[], contents: readonly string[]): Promise<string[]> {
    const separated: string[] = []
    for (const [at, content] of contents.entries()) {
      const elementOf = (id: string) => `taskItemContent" id="${id}"`
      let text = content
      for (const id of listRepeatingTasks(content)) {
        if (await this.isTaken(id)) text = text.replace(elementOf(id), elementOf(copiedTaskId(id, pages[at]!.page.id)))
      }
      separated.push(text)
    }
    return separated
  }

  private async isTaken(taskId: string): Promise<boolean> {
    const holders = await (this.holders ??= this.listHolders())
    const filepath = holders.get(taskId)
    if (filepath === null || (filepath && (await this.isInFile(taskId, filepath)))) return true
    holders.set(taskId, null)
    return false
  }

  private async listHolders(): Promise<Map<string, string | null>> {
    const { context, vault } = this.tools
    const holders = new Map<string, string | null>()
    for await (const pages of context.$deviceService.Documents.listPaginated(vault.id)) {
      for (const { content, filepath } of pages)
        for (const id of listRepeatingTasks(content ?? '')) holders.set(id, filepath ?? null)
    }
    return holders
  }

  /**
   * Whether the file still has the task. If not, the task has moved to another file, or the file has, and it keeps its
   * id.
   */
  private async isInFile(taskId: string, filepath: string): Promise<boolean> {
    const { payload: file } = await this.tools.context.invoke('deviceService', 'entity:read', { filepath })
    return !file.failure && file.content.includes(`rrule:${taskId}:`)
  }
}

function listRepeatingTasks(content: string): string[] {
  if (!content.includes(' rrule="')) return []
  return [...content.matchAll(taskElementPattern)].flatMap(([, attributes = '']) =>
    readAttribute(attributes, 'rrule') ? (readAttribute(attributes, 'id') ?? []) : [],
  )
}
