/**
 * Builds the pages: every folder in `public/` with an index.html of its own is one, and so is `coach/self-mode/`. The page that shows the
 * whole look, `/ui/`, is built only in development (`vite build --mode development`).
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { earlyScripts, madeTexts } from './commands/in-page.ts'

const root = join(import.meta.dirname, 'public')

/** Folders whose files keep their names, because something outside the pages asks for them by name. */
const keptFolders = ['icons', 'data']
const keptFiles = /\.(webmanifest|txt)$|^sw\.js$/

export default defineConfig(({ mode }) => ({
  root,
  publicDir: false,
  plugins: [madeTexts(root), earlyScripts(root), keepNames(), firstQuestions(), preloadFont()],
  build: {
    outDir: join(import.meta.dirname, 'dist'),
    emptyOutDir: true,
    assetsInlineLimit: 0,
    reportCompressedSize: false,
    rolldownOptions: {
      input: { ...pages(mode === 'development'), ...questions() },
      checks: { bundlerTimings: false },
      output: { codeSplitting: { groups: firstCode() } },
    },
  },
}))

/** `PAGES=coach,login` builds only these, for whoever works on them. */
function pages(development: boolean): Record<string, string> {
  const only = process.env.PAGES?.split(',')
  const names = readdirSync(root, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && (development || entry.name !== 'ui'))
    .flatMap(({ name }) => (name === 'coach' ? [name, 'coach/self-mode'] : [name]))
    .filter((name) => !only || only.includes(name))
  const found = [...names, '.'].map((name) => [
    name === '.' ? 'entry' : name.replace('/', '-'),
    join(root, name, 'index.html'),
  ])
  return Object.fromEntries(found.filter(([, path]) => existsSync(path!)))
}

/** A page's `first.ts` asks for what its first screen waits for. It is a file of its own, and runs before the page's other code. */
function questions(): Record<string, string> {
  const found = Object.entries(pages(false)).map(([name, page]) => [
    `${name}-first`,
    join(dirname(page), 'first.ts'),
  ])
  return Object.fromEntries(found.filter(([, path]) => existsSync(path!)))
}

function firstQuestions(): Plugin {
  return {
    name: 'first-questions',
    transformIndexHtml: {
      order: 'post',
      handler(html, { filename, bundle = {} }) {
        const file = join(dirname(filename), 'first.ts')
        const chunk = Object.values(bundle).find(
          (found) => found.type === 'chunk' && found.facadeModuleId === file,
        )
        if (chunk?.type !== 'chunk') return html
        const tags = [
          `<script type="module" async crossorigin src="/${chunk.fileName}"></script>`,
          ...chunk.imports.map((name) => `<link rel="modulepreload" crossorigin href="/${name}">`),
        ]
        return html.replace('<script type="module"', (main) => `${tags.join('\n    ')}\n    ${main}`)
      },
    },
  }
}

/**
 * What the large pages need before they show anything travels in a few files, not in forty: on a long line each file costs
 * a journey. The first of them asks the first questions, the next is what the sign-in page needs too. What another page
 * needs later on has a file of its own, or that page would bring along all of this one's start, with its style.
 */
function firstCode() {
  interface Module {
    importedIds: string[]
    dynamicallyImportedIds: string[]
  }
  type Build = { getModuleInfo(id: string): Module | null }
  const files = new Map<string, string>()
  const sort = (build: Build) => {
    const reach = (page: string | undefined, next: (module: Module) => string[]) => {
      const found = new Set(page ? [page] : [])
      for (const id of found) {
        const module = build.getModuleInfo(id)
        for (const other of module ? next(module) : []) found.add(other)
      }
      return found
    }
    const atStart = (page?: string) => reach(page, (module) => module.importedIds)
    const ever = (page?: string) =>
      reach(page, (module) => [...module.importedIds, ...module.dynamicallyImportedIds])
    const { login, dashboard, coach, 'coach-self-mode': selfMode, ...others } = pages(false)
    const asking = new Set(Object.values(questions()).flatMap((file) => [...atStart(file)]))
    const first = atStart(login)
    const large = [dashboard, coach, selfMode].map(atStart)
    const [trainee, panel] = large
    const rest = new Set(Object.values(others).flatMap((page) => [...atStart(page)]))
    const restEver = [selfMode, ...Object.values(others)].map(ever)
    const [traineeEver, panelEver] = [ever(dashboard), ever(coach)]
    const isLent = (id: string, users: Set<string>[]) => users.some((page) => page.has(id))
    const fileOf = (id: string) => {
      if (asking.has(id)) return 'client'
      if (first.has(id)) return 'base'
      if (rest.has(id) || large.filter((page) => page.has(id)).length > 1) return 'shared'
      if (trainee!.has(id)) return isLent(id, [panelEver, ...restEver]) ? 'trainee-lent' : 'trainee'
      if (panel!.has(id)) return isLent(id, [traineeEver, ...restEver]) ? 'panel-lent' : 'panel'
      return traineeEver.has(id) ? 'editors-lent' : panelEver.has(id) ? 'editors' : 'self-mode'
    }
    for (const id of new Set(large.flatMap((page) => [...page]))) {
      if (/\/(index\.html|main\.ts)$/.test(id)) continue // the pages themselves: they begin to run when they load
      files.set(id, fileOf(id))
    }
    for (const [name, file] of Object.entries(questions())) files.set(file, name)
  }
  // The first that asks takes along what its code needs: what is shared has to come before those who share it.
  const order = [
    'client',
    ...Object.keys(questions()),
    'base',
    'shared',
    'trainee-lent',
    'panel-lent',
    'editors-lent',
  ]
  return [...order, 'editors', 'trainee', 'panel', 'self-mode'].map((file) => ({
    name(id: string, build: Build) {
      if (!files.size) sort(build)
      return files.get(id) === file ? file : null
    },
    debugName: file,
  }))
}

function keepNames(): Plugin {
  return {
    name: 'keep-names',
    generateBundle() {
      const files = [
        ...readdirSync(root).filter((name) => keptFiles.test(name)),
        ...keptFolders.filter((folder) => existsSync(join(root, folder))).flatMap(filesOf),
      ]
      for (const fileName of files) {
        this.emitFile({ type: 'asset', fileName, source: readFileSync(join(root, fileName)) })
      }
    },
  }
}

const filesOf = (folder: string): string[] =>
  readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.(ts|md)$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name).slice(root.length + 1))

/** The two font files that every page needs start loading with the page, not after its style sheet. */
function preloadFont(): Plugin {
  return {
    name: 'preload-font',
    transformIndexHtml: {
      order: 'post',
      handler: (_html, { bundle = {} }) =>
        Object.keys(bundle)
          .filter((file) => /^heebo-(hebrew|latin)-wght/.test(basename(file)))
          .map((file) => ({
            tag: 'link',
            attrs: { rel: 'preload', href: `/${file}`, as: 'font', type: 'font/woff2', crossorigin: '' },
            injectTo: 'head',
          })),
    },
  }
}
