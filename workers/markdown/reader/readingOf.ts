import { copiedTaskId } from '@/shared/copiedTaskId'
import type { BlockReading } from '@/shared/markdown/BlockReading'
import type { ConversionContext } from '../ConversionContext'
import { readHtmlText, readInline } from './inline/readInline'
import { readHtmlTable } from './readHtmlTable'

/** How the text in the blocks of a file is read. With `isOutline` only the blocks are asked for. */
export function readingOf(context: ConversionContext, { isOutline = false } = {}): BlockReading {
  return {
    taskIds: new Set(),
    room: context.room,
    readText: (text, place) => readInline(text, { place, context, isOutline }),
    readLiteral: line => readHtmlText(line, [], { place: 'page', context, isOutline }),
    readHtmlTable: line => readHtmlTable(line, { context, isOutline }),
    idOnPage: taskId => idOnPage(taskId, context),
  }
}

/**
 * The copy of a file has the same ids in it as the original, but its page keeps the tasks under ids of their own
 * (`copiedTaskId`), which have to stay.
 */
function idOnPage(taskId: string, { entity }: ConversionContext): string {
  const ownId = entity.id && copiedTaskId(taskId, entity.id)
  const isCopied = ownId && [entity.storedContent, entity.content].some(content => content?.includes(ownId))
  return isCopied ? ownId : taskId
}
