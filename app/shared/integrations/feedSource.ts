import { isHttpAddress } from '../addresses'
import { ColorId, IntegrationType } from '../constants'
import type { Integration } from '../records'
import { createIntegrationRecord } from './BaseIntegration'

export const FEED_INTERVAL = 15 * 60_000

/** The record of a calendar that is subscribed to by its address. */
export function createFeedSource(vaultId: string, url: string): Integration {
  return {
    ...createIntegrationRecord(vaultId, IntegrationType.ICS_CALENDAR, FEED_INTERVAL),
    data: {
      url: url.trim(),
      calendar: { name: 'New ICS', displayName: null, color: null, velnorColorId: ColorId.SKY, state: 'visible' },
      defaultReminders: [{ method: 'popup', minutes: 10 }],
    },
  }
}

export function toDownloadAddress(url: string): string {
  return url.trim().replace(/^webcals?/i, 'https')
}

/** Whether a text can be the address of a feed. */
export function isValidURI(text: string): boolean {
  return isHttpAddress(toDownloadAddress(text))
}
