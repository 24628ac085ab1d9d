/** The application with the sources as they are: what you change in the window shows at once. */
import { readFileSync } from 'node:fs'
import { createServer } from 'vite'
import { prepare } from './setup/prepare.mjs'
import { root } from './setup/root.mjs'
import { runCommand } from './setup/runCommand.mjs'

const reloadPort = 3001

await runCommand(async () => {
  const { host, browser } = await prepare()
  // A build leaves "production" in it, with which every change would load the whole window anew.
  delete process.env.NODE_ENV
  const server = await createServer({
    root,
    appType: 'custom',
    server: { middlewareMode: true, hmr: { port: reloadPort } },
  })
  const application = await host.startHost({
    profile: `${root}/.cache/dev-profile`,
    browser,
    headless: !host.hasDisplay(),
    config: host.deploymentOf(process.env),
    pages: {
      page: path => server.transformIndexHtml(path, readFileSync(root + path, 'utf8')),
      file: (request, response) => server.middlewares(request, response, () => response.writeHead(404).end()),
      connections: [`ws://velnor.localhost:${reloadPort}`],
    },
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => application.quit())
  await application.ended
  await server.close()
})
