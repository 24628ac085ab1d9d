import type { VaultProgress } from '@/store'

/** HTML for the tooltip of a vault that is being loaded. */
export function vaultLoadingTooltip({
  loaded = 0,
  total = 0,
  timeRemaining,
}: NonNullable<VaultProgress['info']>): string {
  const percentage = total > 0 ? Math.floor((loaded / total) * 100) : 0
  const parts = ['Loading vault', `Progress: ${percentage}%`]
  if (timeRemaining !== undefined) parts.push(`Remaining: ${Math.ceil(Number(timeRemaining))}s`)
  return `<div class="tooltip">${parts.join('<span class="tooltip-divider"></span>')}</div>`
}
