import { vi, type TestContext } from 'vitest'
import { startBackend } from '../harness/startBackend'
import { Device } from './Device'

/** Two devices of one account, each with a folder in which it sees what other programs do. */
export async function joinWithFolders(
  kind: string,
  { onTestFinished }: TestContext,
): Promise<[laptop: Device, desktop: Device]> {
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  const backend = await startBackend()
  onTestFinished(() => backend.remove())
  const account = await backend.register()
  const join = async () => {
    const device = await Device.join(backend, account, { hasFolder: true, watches: true })
    onTestFinished(() => device.remove())
    return device
  }
  const laptop = await join()
  if (kind === 'encrypted') await laptop.enableEncryption()
  await laptop.synced()
  const desktop = await join()
  await desktop.synced()
  return [laptop, desktop]
}
