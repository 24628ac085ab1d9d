import { NlpService } from '@/shared/quickAdd'
import { useAppSettingsStore } from '@/store'
import type { EditorContext } from '../../EditorContext'

/**
 * Finds dates in a text. The window reads them itself, so that the answer is there before the next key, also offline and
 * in an encrypted vault. Only a program that the installation names is asked first.
 */
export function createNlpService({ services: { config } }: EditorContext): NlpService {
  const assistant = config.hasDateAssistant ? window.devicedriver?.Assistant : undefined
  return new NlpService({
    dateTimeOptions: () => Promise.resolve(useAppSettingsStore().dateTimeOptions),
    parsers: assistant ? [async question => ((await assistant.isActive()) ? assistant.quickadd(question) : null)] : [],
  })
}
