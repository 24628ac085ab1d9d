import { useServices } from '@/services'

/** The id of the published page that this window shows, or null. */
export function useShareId(): string | null {
  const { name, params } = useServices().router.currentRoute.value
  return name === 'sharing-id' ? String(params.id) : null
}
