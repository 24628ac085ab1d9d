import { CloudOperation } from '@/shared/constants'
import { localAssistant, NlpService, parseQuickAddText } from '@/shared/quickAdd'
import { useAppSettingsStore } from '@/store'
import type { EditorContext } from '../../EditorContext'

/**
 * The window asks the local assistant itself: through the cloud's worker every typed letter would pass here eight times.
 * Only that worker may decide whether the backend sees the text.
 */
export function createNlpService({ services }: EditorContext): NlpService {
  const assistant = window.devicedriver?.Assistant
  return new NlpService({
    dateTimeOptions: () => Promise.resolve(useAppSettingsStore().dateTimeOptions),
    parsers: assistant ? [localAssistant(assistant)] : [],
    fallback: async (data, now) => {
      const question = { data, callerContext: 'editor/tasks createNlpService' }
      const reply = await services.serviceRegistry.invoke('cloudService', CloudOperation.QUICKADD, question)
      return reply ?? parseQuickAddText(data, now)
    },
  })
}
