import { readdirSync, rmSync } from 'node:fs'
import { currentBuild, rememberSources } from './builds.mjs'
import { root } from './root.mjs'

/** Each build has a folder of its own, so that an application that runs keeps the files with which it began. */
export async function buildApplication() {
  console.log('velnor: building …')
  const name = `build-${Date.now()}-${process.pid}`
  const previous = currentBuild()
  // What is changed while this runs has to be built again.
  const sources = rememberSources()

  const [{ buildHost }, { build }] = await Promise.all([import('./buildHost.mjs'), import('vite')])
  const outDir = `${root}/dist/${name}/host/velnor`
  const pages = { root, logLevel: 'warn', build: { outDir, emptyOutDir: false } }
  await Promise.all([
    buildHost(`${root}/dist/${name}`),
    build(pages),
    build({ ...pages, configFile: `${root}/quick-capture/vite.config.ts` }),
  ])
  sources.save(name)
  removeOldBuilds([name, previous])
}

function removeOldBuilds(kept) {
  const anHourAgo = Date.now() - 3_600_000
  for (const name of readdirSync(`${root}/dist`)) {
    const [, time] = /^build-(\d+)-/.exec(name) ?? []
    if (!kept.includes(name) && Number(time) < anHourAgo)
      rmSync(`${root}/dist/${name}`, { recursive: true, force: true })
  }
}
