/**
 * `npm run dev`: the same system as `npm start`, but open pages reload when the code changes. Vite serves the pages from
 * their sources and passes all other requests on to the server. That is a process of its own, which restarts after a change
 * in its code or SQL. Nothing is built, so the `dist/` of a running `npm start` stays as it is.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type ViteDevServer } from 'vite'
import { freePort, localCluster } from '../backend/database/cluster.ts'
import { livePages } from './live-pages.ts'
import { printAccounts, printFailure, settingsAtStart } from './prepare.ts'
import { preparePostgres } from './system.ts'

const settings = settingsAtStart()
preparePostgres()

const cluster = settings.databaseUrl ? null : localCluster(settings.dataDir)
let vite: ViteDevServer | undefined
let server: ChildProcess | undefined
let ending: Promise<void> | undefined
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => end(0))

/** Whether the server answers. Settles when it does, or has failed to start. */
let started: Promise<boolean>
let isDue = false

const NOT_STARTED = 'The server did not start. The terminal says why.'

try {
  const env = {
    ...process.env,
    PORT: String(await freePort()),
    HOST: '127.0.0.1',
    SITE_URL: settings.siteUrl,
    DATABASE_URL: (await cluster)?.url ?? settings.databaseUrl,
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
      cors: false, // the server answers other origins by itself
      allowedHosts: ['.local'], // how a phone on the same network may call this machine
      proxy: {
        '^/(auth|rest|storage|realtime|functions|outside|health)(/|$)': {
          target: `http://127.0.0.1:${env.PORT}`,
          // Waits while the server restarts. By then a page may have reloaded and given up on its request.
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
} catch (error) {
  if (!ending) {
    printFailure(error)
    await end(1)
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

/** Several files saved at once are one restart. */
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

/** Whatever was reached by now, nothing of it goes on running. */
function end(code: number): Promise<void> {
  ending ??= stopAll(code)
  return ending
}

async function stopAll(code: number) {
  await Promise.all([vite?.close(), stopServer()])
  await (await cluster?.catch(() => null))?.stop()
  process.exit(code)
}
