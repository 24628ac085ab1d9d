import type { Host } from '../Host'
import { jiraAuthorization } from './jiraAttachments'
import { TrackerList } from './TrackerList'

/** Looks at everything that the main window loads from outside. */
export function modifyRequests({ shell, env }: Host): void {
  const trackers = new TrackerList()
  shell.modifyRequests(address => {
    if (trackers.has(address)) return 'block'
    const authorization = jiraAuthorization(address, process.env['VELNOR_JIRA_API_URL'])
    return authorization ? { Authorization: authorization } : null
  })
  // The lists are large, and would hold up a window that is just opening.
  if (env !== 'test') setTimeout(() => void trackers.load(), 10_000).unref()
}
