/**
 * The real host, started by a test: as a rule out of sight, with a browser that the test can reach, and with dialogs
 * that the test answers.
 */
import { importHost } from '../../scripts/setup/builds.mjs'

const { startHost, findBrowser } = await importHost()
const waiting = new Map()

function ask(question, options) {
  return new Promise((resolve, reject) => {
    const id = waiting.size + 1
    waiting.set(id, { resolve, reject })
    process.send({ question, options, id })
  })
}

process.on('message', ({ id, answer, error, quit }) => {
  if (quit) return application.quit()
  if (error) waiting.get(id).reject(new Error(error))
  else waiting.get(id).resolve(answer)
})
// Nothing may stay behind when the test is gone.
process.on('disconnect', () => process.exit(1))

const questions = names => Object.fromEntries(names.map(name => [name, options => ask(name, options)]))

const { profile, links, platform, config, isOnDisplay } = JSON.parse(process.argv[2])
const application = await startHost({
  profile,
  links,
  platform,
  config: { env: 'test', ...config },
  browser: findBrowser(),
  headless: !isOnDisplay,
  browserArguments: ['--remote-debugging-port=0'],
  system: {
    pickers: questions(['openDirectory', 'openFiles', 'saveFile', 'confirm']),
    ...questions(['openAddress', 'openSystemSettings', 'revealFile']),
  },
})
process.send({ started: application !== null })
const end = application ? await application.ended : 'second'
process.send({ end }, () => process.exit(0))
