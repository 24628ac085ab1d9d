import { useServices } from '@/services'
import { sharingLink } from '@/shared/cloud'
import { DateFormat, TimeFormat } from '@/shared/constants'
import { useAppSettingsStore } from '@/store'

/** The phone's shell, with some of its questions asked as the person's settings and this phone need them. */
export function useNativeShell() {
  const { config, nativeShell: shell } = useServices()
  if (!shell) throw new Error('Only phones have a shell')
  const settings = useAppSettingsStore()

  const pickDate = (mode: 'date' | 'time', date: Date | null): Promise<Date | null> => {
    const { dateFormat, timeFormat } = settings.dateTimeOptions
    const dayFormat = dateFormat === DateFormat.EU ? 'd/M/yyyy' : 'M/d/yyyy'
    const format = mode === 'date' ? dayFormat : 'H:mm'
    return shell.pickDate({ mode, date: date ?? new Date(), is24h: timeFormat === TimeFormat.HOUR_24, format })
  }

  /** False when the person has cancelled. */
  const shareLink = async (name: string, kind: 'd' | 'p', sharingUuid: string): Promise<boolean> => {
    const title = name || 'Untitled'
    const text = sharingLink(config.baseUrl, kind, sharingUuid)
    try {
      await shell.share({ title, text, ...(config.os === 'android' && { dialogTitle: `Share ${title}`, url: text }) })
      return true
    } catch (error) {
      console.warn('The link was not shared', error)
      return false
    }
  }

  return { shell, pickDate, shareLink }
}
