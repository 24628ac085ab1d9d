/**
 * Packs the build as a tarball that runs with Node.js alone. With `VELNOR_RELEASE_KEY` (the file of an Ed25519 key) a
 * signed feed is written beside it, and with `VELNOR_UPDATE_FEED` the release looks there for newer ones.
 */
import { createHash, createPublicKey } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { currentBuild, importHost } from './setup/builds.mjs'
import { prepareBuild } from './setup/prepare.mjs'
import { root } from './setup/root.mjs'
import { run } from './setup/run.mjs'
import { runCommand } from './setup/runCommand.mjs'
import { SetupError } from './setup/SetupError.mjs'

const readJson = name => JSON.parse(readFileSync(`${root}/${name}`, 'utf8'))
const { values } = parseArgs({ options: { out: { type: 'string' }, version: { type: 'string' } } })
const { version = readJson('package.json').version, out = `${root}/dist/release` } = values
const { VELNOR_RELEASE_KEY: keyFile, VELNOR_UPDATE_FEED: feed } = process.env

await runCommand(async () => {
  if (feed && !keyFile) throw new SetupError('A release with VELNOR_UPDATE_FEED needs VELNOR_RELEASE_KEY.')
  await prepareBuild()
  const privateKey = keyFile && readFileSync(keyFile, 'utf8')
  const publicKey = privateKey && createPublicKey(privateKey).export({ type: 'spki', format: 'pem' })

  const file = `velnor-${version}.tgz`
  const tarball = resolve(out, file)
  mkdirSync(out, { recursive: true })
  await pack(tarball, { feed, publicKey })
  if (privateKey) {
    const bytes = readFileSync(tarball)
    const offer = { version, file, size: bytes.length, sha512: createHash('sha512').update(bytes).digest('hex') }
    writeFileSync(join(out, 'feed.json'), (await importHost()).writeFeed(offer, privateKey))
  }
  console.log(tarball)
})

async function pack(tarball, release) {
  const { unbundled } = await import('./setup/buildHost.mjs')
  const folder = mkdtempSync(join(tmpdir(), 'velnor-release-'))
  const home = join(folder, 'velnor')
  const own = join(home, 'versions', version)
  try {
    cpSync(`${root}/dist/${currentBuild()}`, own, { recursive: true, filter: path => !path.endsWith('.map') })
    for (const path of withDependencies(unbundled)) cpSync(join(root, path), join(own, path), { recursive: true })
    writeFileSync(join(own, 'release.json'), JSON.stringify(release))
    cpSync(`${root}/scripts/release/velnor.mjs`, join(home, 'velnor.mjs'))
    writeFileSync(join(home, 'current'), version)
    await run(['tar', '-czf', tarball, '-C', folder, 'velnor'])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** The folders of these packages and of all that they need, found as Node finds them. */
function withDependencies(names) {
  const { packages } = readJson('package-lock.json')
  const find = (name, from) => {
    const path = `${from && `${from}/`}node_modules/${name}`
    return path in packages || !from ? path : find(name, from.slice(0, Math.max(0, from.lastIndexOf('/node_modules/'))))
  }
  // A set is walked to its end, also while it grows.
  const paths = new Set(names.map(name => find(name, '')))
  for (const path of paths) {
    const { dependencies, optionalDependencies } = packages[path]
    for (const name in { ...dependencies, ...optionalDependencies }) paths.add(find(name, path))
  }
  // What is there for other systems is not installed.
  return [...paths].filter(path => !packages[path].optional || existsSync(join(root, path)))
}
