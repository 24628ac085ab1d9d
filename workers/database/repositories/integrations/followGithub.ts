import type { Integration } from '@/shared/records'
import type { WorkerContext } from '../../context'

/** Loads the repositories that were chosen and drops those that no longer are. */
export function followGithub({ emit }: WorkerContext, config: Integration, old: Integration): void {
  const repositories = readRepositories(config)
  const oldRepositories = readRepositories(old)
  if (repositories.length > 0 && oldRepositories.length === 0) {
    return emit('integrations', 'github integration initialize', { config })
  }
  for (const id of repositories) {
    if (!oldRepositories.includes(id)) {
      emit('integrations', 'github integration initial load repository', { id, config })
    }
  }
  for (const id of oldRepositories) {
    if (!repositories.includes(id)) emit('integrations', 'github integration remove repository', { id, config })
  }
}

function readRepositories({ data }: Integration): string[] {
  return (data?.repositories as string[] | null | undefined) ?? []
}
