import { formatRelativeTime } from '@/shared/dates/timeLabels'
import { useAppSettingsStore } from './useAppSettingsStore'

/** When something was, as the person reads dates: "yesterday at 9:30 AM", and beyond a week the date in digits. */
export function relativeTime(moment: string | number): string {
  const { timeFormat, dateFormat } = useAppSettingsStore().dateTimeOptions
  return formatRelativeTime(new Date(moment), new Date(), timeFormat, dateFormat)
}
