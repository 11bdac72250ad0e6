/**
 * `npm run dev`: the same system as `npm start`, but open pages reload when the code changes. Vite serves the pages
 * from their sources and forwards all other requests to the server. The server is a separate process, which restarts
 * when its code or SQL changes. Nothing is built, so the `dist/` of a running `npm start` stays unchanged.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type ViteDevServer } from 'vite'
import { freePort } from '../backend/database/cluster.ts'
import { livePages } from './live-pages.ts'
import { printAccounts, settingsAtStart, withShutdown } from './prepare.ts'

const settings = settingsAtStart()
let vite: ViteDevServer | undefined
let server: ChildProcess | undefined

/** Resolves to true when the server is ready, or to false when it has failed to start. */
let started: Promise<boolean>
let isDue = false

const NOT_STARTED = 'The server did not start. The terminal says why.'

await withShutdown(settings, serve, () => Promise.all([vite?.close(), stopServer()]))

async function serve(databaseUrl: Promise<string>) {
  const env = {
    ...process.env,
    DATABASE_URL: await databaseUrl,
    PORT: String(await freePort()),
    HOST: '127.0.0.1',
    SITE_URL: settings.siteUrl,
  }
  started = start(env)
  vite = await createServer({
    appType: 'custom',
    clearScreen: false,
    plugins: [livePages(() => restart(env))],
    server: {
      port: settings.port,
      strictPort: true,
      host: settings.host ?? true,
      cors: false, // the server sets its own CORS headers
      allowedHosts: ['.local'], // lets phones on the same network use this machine's name
      proxy: {
        '^/(auth|rest|storage|realtime|functions|outside|health)(/|$)': {
          target: `http://127.0.0.1:${env.PORT}`,
          // Holds requests while the server restarts. The page may have reloaded and dropped the request by then.
          bypass: async ({ socket, url }, answer) => {
            if ((await started) && !socket.destroyed) return
            answer?.writeHead(503).end()
            return url
          },
        },
      },
    },
  })
  await vite.listen()
  if (await started) {
    console.log(`\n  http://localhost:${settings.port}\n`)
    printAccounts(settings)
  }
}

async function start(env: NodeJS.ProcessEnv): Promise<boolean> {
  const words = ['--import', 'tsx', 'commands/dev-server.ts']
  server = spawn(process.execPath, words, { env, stdio: ['ignore', 'inherit', 'inherit', 'ipc'] })
  const answers = once(server, 'message').then(() => true)
  const isStarted = await Promise.race([answers, once(server, 'exit').then(() => false)])
  if (!isStarted) vite?.ws.send({ type: 'error', err: { message: NOT_STARTED, stack: '' } })
  return isStarted
}

/** Restarts the server, once for several files saved at the same time. */
function restart(env: NodeJS.ProcessEnv) {
  if (isDue) return
  isDue = true
  started = started.then(async () => {
    await stopServer()
    isDue = false
    return start(env)
  })
}

async function stopServer() {
  if (!server?.connected) return
  const ended = once(server, 'exit')
  server.disconnect()
  await ended
}
