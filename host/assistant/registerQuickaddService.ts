import { spawn, type ChildProcess } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { Host } from '../Host'
import { VelnorAssistant } from './VelnorAssistant'

/** Milliseconds. The first screen does not wait for the assistant, nor share the processor with it. */
const START_DELAY = 2500

export function registerQuickaddService(host: Host): void {
  const assistant = new VelnorAssistant(spawnAssistant)
  setTimeout(() => void assistant.start(), START_DELAY).unref()
  host.beforeQuit(() => assistant.quit())

  host.requests.register('assistant:quickadd', ({ data, ts, options }) => assistant.quickadd(data, ts, options))
  host.requests.register('assistant:isActive', () => {
    void assistant.start()
    return assistant.isActive()
  })
}

/**
 * Starts the program beside the host's script, or the one that the environment names. Ours ends when its input does.
 */
function spawnAssistant(portArgument: string): ChildProcess {
  const own = [
    process.execPath,
    '--max-semi-space-size=1',
    fileURLToPath(new URL('velnor-assistant.mjs', import.meta.url)),
  ]
  const other = process.env['VELNOR_ASSISTANT']
  const [program, ...rest] = other ? [other] : own
  return spawn(program!, [...rest, portArgument], { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true })
}
