import { CloudOperation } from '@/shared/constants'
import { localAssistant, NlpService, parseQuickAddText } from '@/shared/quickAdd'
import { useAppSettingsStore } from '@/store'
import type { EditorContext } from '../../EditorContext'

/**
 * Finds dates in a text. The assistant on this device is asked directly; through the worker of the cloud every letter
 * would cause eight messages. Only if it has no answer is that worker asked, which also decides whether the text may be
 * sent to the backend.
 */
export function createNlpService({ services }: EditorContext): NlpService {
  const assistant = window.devicedriver?.Assistant
  return new NlpService({
    dateTimeOptions: () => Promise.resolve(useAppSettingsStore().dateTimeOptions),
    parsers: assistant ? [localAssistant(assistant)] : [],
    fallback: async (data, now, options) => {
      const question = { data, callerContext: 'editor/tasks createNlpService' }
      const reply = await services.serviceRegistry.invoke('cloudService', CloudOperation.QUICKADD, question)
      return reply ?? parseQuickAddText(data, now, options)
    },
  })
}
