import { TabType } from '@/shared/constants'
import { toDayKey } from '@/shared/dates'
import type { Tab } from '@/shared/records'
import { useDocumentStore, useVaultStore } from '@/store'
import type { ExpectedText } from '@/ui/focus/writing'
import { dayOf, isNameless, pageShownIn } from '../tabs/tabTitle'

/** The text that a tab has or will have. Null for a tab that shows something else. */
export function expectedTextIn(tab: Tab | null): ExpectedText | null {
  if (tab?.type !== TabType.DOCUMENT && tab?.type !== TabType.MY_DAY) return null
  const vaultId = useVaultStore().activeVaultId
  const page = pageShownIn(tab)
  const place = tab.type === TabType.MY_DAY ? { day: toDayKey(dayOf(tab)) } : { id: tab.entityId }
  const isNew = page !== null && isNameless(page)

  function add(typed: string): Promise<void> {
    const [title = '', ...lines] = isNew ? typed.split('\n') : ['', typed]
    const given = title.trim() ? { title } : {}
    // Until its first change a new page is only in this window. Its text needs it to be stored, also without a title.
    if (isNew && typed.trim())
      void useDocumentStore().update({ id: page.id, ...given, updatedAt: new Date().toISOString() })
    return useDocumentStore().addLateLines(vaultId ?? '', place, lines.join('\n'))
  }

  return {
    place: `${vaultId}/${Object.values(place)[0]}`,
    isMissing: Boolean(page && (page.awaitsText || page.content === undefined)),
    beginsWithTitle: isNew,
    add,
  }
}
