import type { AppServices } from '@/services'
import { PageStatus } from '@/shared/constants'
import { capitalizeWords } from '@/shared/titles'
import { iconNamed } from '@/ui/icons/iconNamed'
import type { SelectItem, SelectMedia } from '@/ui/select/selectItem'

/** All statuses. If the page has one, the last row takes it away. */
function statusOptions(services: AppServices, current: PageStatus | null): SelectItem[] {
  const statuses = Object.values(PageStatus).map(status => ({
    id: status,
    label: status,
    icon: statusMedia(services, status),
  }))
  const none = current
    ? { id: null, label: 'clear status', icon: statusMedia(services, null) }
    : { id: null, label: 'no status', icon: statusMedia(services, 'no status') }
  return [...statuses, none]
}

function statusMedia({ utils }: AppServices, status: string | null): SelectMedia {
  const { icon, color } = utils.page.getWorkflowIcon(status as PageStatus | null)
  return { icon: iconNamed(icon), color }
}

/** How lists and fields of statuses are set up, wherever they stand. */
export function statusList(services: AppServices, current: PageStatus | null) {
  return {
    items: statusOptions(services, current),
    value: current,
    search: true,
    labelTransformer: capitalizeWords,
    valueTransformer: ({ id, label }: SelectItem) => (id ? capitalizeWords(label) : 'No Status'),
    checkPlacement: 'end' as const,
    showNullValueOptions: current !== null,
  }
}
