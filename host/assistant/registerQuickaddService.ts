import { spawn } from 'node:child_process'
import type { Host } from '../Host'
import { VelnorAssistant } from './VelnorAssistant'

/** Milliseconds. The first screen does not wait for the assistant, nor share the processor with it. */
const START_DELAY = 2500

/** Only where the environment names a program that reads dates: the window can do that itself. */
export function registerQuickaddService(host: Host): void {
  const program = process.env['VELNOR_ASSISTANT']
  if (!program) return

  const assistant = new VelnorAssistant(portArgument =>
    spawn(program, [portArgument], { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true }),
  )
  setTimeout(() => void assistant.start(), START_DELAY).unref()
  host.beforeQuit(() => assistant.quit())

  host.requests.register('assistant:quickadd', ({ data, ts, options }) => assistant.quickadd(data, ts, options))
  host.requests.register('assistant:isActive', () => {
    void assistant.start()
    return assistant.isActive()
  })
}
