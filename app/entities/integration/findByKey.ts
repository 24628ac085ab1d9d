import type { IntegrationData } from '@/shared/records'
import { useIntegrationDataStore } from '@/store'

/** The issues of these types that a text names in full, as "MOON-2" or "#12" do. */
export function findByKey(text: string, types: readonly string[]): IntegrationData[] {
  const name = text.trim().replace(/^#/, '').toUpperCase()
  if (!/^(?:[A-Z][A-Z\d_]*-)?\d+$/.test(name)) return []
  return types
    .flatMap(type => useIntegrationDataStore().byType(type))
    .filter(({ key, number, isGone }) => !isGone && (key === name || String(number) === name))
}
