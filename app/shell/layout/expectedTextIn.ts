import { computed } from 'vue'
import { TabType } from '@/shared/constants'
import { dailyDocTitleFromDate, toDayKey } from '@/shared/dates'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import type { Tab } from '@/shared/records'
import { useDocumentStore, useVaultStore } from '@/store'
import { whenTrue } from '@/store/records/whenTrue'
import type { ExpectedText } from '@/ui/focus/writing'
import { dayOf, pageShownIn } from '../tabs/tabTitle'

/** The text that a tab has or will have. Null for a tab that shows something else. */
export function expectedTextIn(tab: Tab | null): ExpectedText | null {
  if (tab?.type !== TabType.DOCUMENT && tab?.type !== TabType.MY_DAY) return null
  const vaultId = useVaultStore().activeVaultId
  const page = pageShownIn(tab)
  return {
    place: `${vaultId}/${tab.type === TabType.MY_DAY ? toDayKey(dayOf(tab)) : tab.entityId}`,
    isMissing: Boolean(page && (page.awaitsText || page.content === undefined)),
    add: typed => addAbove(tab, vaultId, typed),
  }
}

/** Lines of their own, since nobody knows where the caret would have been. */
async function addAbove(tab: Tab, vaultId: string | null, typed: string): Promise<void> {
  if (!typed.trim()) return
  const documents = useDocumentStore()
  await documents.whenLoaded()
  if (useVaultStore().activeVaultId !== vaultId) return
  if (tab.type === TabType.MY_DAY) {
    const day = dayOf(tab)
    documents.dailyDoc({ dailyDoc: toDayKey(day), title: dailyDocTitleFromDate(day) })
  }
  const id = pageShownIn(tab)?.id
  if (!id) return
  await whenTrue(computed(() => !documents.byId(id)?.awaitsText))
  const lines = typed.split('\n').map(line => `<p>${escapeText(line)}</p>`)
  await documents.rewrite(id, content => lines.join('') + content)
}
