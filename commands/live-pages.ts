/** Serves the pages of `npm run dev` from their sources, with the same settings and content policy as built pages. */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { Connect, Plugin, ViteDevServer } from 'vite'
import { readSettings } from '../backend/settings.ts'

const project = join(import.meta.dirname, '..')
const inProject = (...names: string[]) => names.map((name) => join(project, name))

/** The folders with the server's code. */
const serverFolders = ['backend', 'domain', 'functions', 'migrations']

/** Calls `restartServer` after a change in the server's code or SQL. */
export const livePages = (restartServer: () => void): Plugin => ({
  name: 'live-pages',
  config: () => ({
    // Lists the allowed folders, because the data folder may be inside the project and contains secrets.
    server: {
      fs: { allow: inProject('public', 'domain', 'backend/client', 'example/videos', 'node_modules') },
    },
    // The pages' few packages are small. Bundling them first would only delay the first page.
    optimizeDeps: { noDiscovery: true, include: [] },
  }),
  configureServer(vite) {
    vite.watcher.add(inProject(...serverFolders))
    return () => vite.middlewares.use(servePages(vite))
  },
  hotUpdate({ file, modules }) {
    const path = relative(project, file)
    if (this.environment.name !== 'client' || /\.(test\.ts|md)$/.test(path)) return
    if (serverFolders.some((folder) => path.startsWith(folder))) restartServer()
    // Vite reloads the pages for modules that it has served. It doesn't know SQL, the server's code and early scripts.
    if (!modules.length && !path.endsWith('.html')) this.environment.hot.send({ type: 'full-reload' })
  },
})

/** Answers the requests that Vite doesn't handle: those for pages, and for addresses that don't exist. */
const servePages =
  (vite: ViteDevServer): Connect.NextHandleFunction =>
  (request, answer, next) => {
    const { pathname, search } = new URL(request.url!, 'http://localhost')
    const isThere = existsSync(join(project, 'public', pathname, 'index.html'))
    if (isThere && !pathname.endsWith('/')) {
      answer.writeHead(308, { location: `${pathname}/${search}` }).end()
      return
    }
    livePage(vite, `${isThere ? pathname : '/not-found/'}index.html`).then(({ text, headers }) => {
      answer
        .writeHead(isThere ? 200 : 404, { 'content-type': 'text/html; charset=utf-8', ...headers })
        .end(text)
    }, next)
  }

async function livePage(vite: ViteDevServer, path: string) {
  const source = await readFile(join(project, 'public', path), 'utf8')
  const html = await vite.transformIndexHtml(path, source)
  // Loaded through Vite, so that changes in this file take effect without a restart.
  const { pageFor } = await vite.ssrLoadModule(join(project, 'backend/pages.ts'))
  return (pageFor as typeof import('../backend/pages.ts').pageFor)(readSettings(), html)
}
