import { spawn } from 'node:child_process'
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { deploymentOf } from '@/shared/deploymentOf'
import { scopedLogger } from '../log/scopedLogger'
import type { Release } from '../updates/Installation'
import { hasDisplay } from './hasDisplay'
import { profileFolder } from './profileFolder'
import { startHost } from './startHost'

const log = scopedLogger('host')

interface Launch {
  /** The script that was called. */
  script: string
  browser: string
  release?: Release
}

/** The application as a command, from a checkout or a packed release. Answers the exit code. */
export async function runApplication({ script, browser, release }: Launch): Promise<number> {
  const { values, positionals: links } = parseArgs({
    options: { profile: { type: 'string' }, headless: { type: 'boolean', default: false } },
    allowPositionals: true,
  })
  // An error that nobody has caught would end the process, and with it the window and what is just being written.
  process.on('uncaughtException', error => log.error('Go on after a forgotten error', error))

  const starting = startHost({
    profile: values.profile ? resolve(values.profile) : profileFolder(process.env),
    browser,
    headless: values.headless || !hasDisplay(),
    links,
    // Links that the person clicks elsewhere lead to their own data, never into a profile for trials.
    startCommand: values.profile ? undefined : [process.execPath, script],
    config: deploymentOf(process.env),
    release,
  })
  const application = await starting.catch((error: unknown) => {
    log.error('Start', error)
    console.error(`velnor could not start. ${error instanceof Error ? error.message : String(error)}`)
    return 'failed' as const
  })
  // The process ends, and with it whatever has started already. It would stand in the way of the next start.
  if (application === 'failed') return 1
  if (!application) {
    console.log(
      'velnor is open already; its window comes to the front. Close it first to start it with other settings.',
    )
    return 0
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => application.quit())
  if ((await application.ended) === 'restart') startAgain(links)
  return 0
}

/**
 * Starts the application again in a new process, so that it runs the newest version. This process would only take up
 * memory, and ends.
 */
function startAgain(openedLinks: string[]): void {
  const call = process.argv.slice(1).filter(part => !openedLinks.includes(part))
  spawn(process.execPath, call, { stdio: 'inherit', detached: true }).unref()
}
