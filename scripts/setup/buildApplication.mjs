import { rmSync } from 'node:fs'
import { root } from './root.mjs'
import { rememberSources, stampFile } from './sources.mjs'

export async function buildApplication() {
  console.log('velnor: building …')
  rmSync(stampFile, { force: true })
  // What is changed while this runs has to be built again.
  const sources = rememberSources()
  const [{ buildHost }, { build }] = await Promise.all([import('./buildHost.mjs'), import('vite')])
  await Promise.all([buildHost(), build({ root, logLevel: 'warn' })])
  sources.save()
}
