import { copiedTaskId } from '@/shared/copiedTaskId'
import { readAttribute, taskElementPattern } from '@/shared/pageHtml/patterns'
import type { ImportTools } from './ImportTools'
import type { ReadPage } from './readPages'

/** Tells the repeating tasks of copied files from those in the files that were copied. */
export class CopiedTasks {
  /** By task id: the file in which the task stands. None for a page without one, or of this import. */
  private holders?: Promise<Map<string, string | null>>

  constructor(private readonly tools: ImportTools) {}

  /** The contents of new pages, in which tasks that stand elsewhere have ids of their own. */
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

  /** The task may have moved, alone or with its file, and the page that had it does not know yet. */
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
