/**
 * Vite settings that make pages start faster. A page's `first.ts` requests the data for its first screen. It is a
 * separate file that runs before the page's other code. The code that large pages need at the start is bundled into a
 * few files instead of forty, because on a slow connection each file costs a round trip.
 */
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Plugin } from 'vite'

/** File paths by page name. For a page, this is its `index.html`. */
type Files = Record<string, string>

/** Returns the `first.ts` of each page that has one. */
export function firstFiles(pages: Files): Files {
  const found = Object.entries(pages).map(([name, page]) => [
    `${name}-first`,
    join(dirname(page), 'first.ts'),
  ])
  return Object.fromEntries(found.filter(([, path]) => existsSync(path!)))
}

/** Adds a page's `first.ts` to its HTML, before its other code. */
export function firstQuestions(): Plugin {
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

interface Module {
  importedIds: string[]
  dynamicallyImportedIds: string[]
}
type Build = { getModuleInfo(id: string): Module | null }

/**
 * Patterns for the names of the bundled files, in order of priority. `own-plan_coach` is code that the page `own-plan`
 * needs at the start and `coach` loads later. A file also takes in the modules that its code imports, so files that
 * more pages share come first.
 */
const order = [/^client$/, /-first$/, /^base$/, /^light$/, /^shared$/, /_.+_/, /_/, /./]

/** Small pages that need little of what other pages share. That has a file of its own, so they don't load all of it. */
const light = new Set(['calculator'])

/** Returns the bundler's chunk groups, which assign each module to a file. */
export function firstCode(pages: Files) {
  let files: Map<string, string> | undefined
  return order.map((names) => ({
    name(id: string, build: Build) {
      files ??= sorted(build, pages)
      const file = files.get(id)
      return file && names.test(file) ? file : null
    },
    debugName: String(names),
  }))
}

/**
 * Assigns modules to files. `client` sends the first requests, `base` is also needed by the sign-in page, and `shared`
 * by several pages at the start. The rest of a large page's startup code has its own file. Modules that other
 * pages load later are kept out of it, or those pages would load all of this page's startup code and styles too.
 */
function sorted(build: Build, { login, ...others }: Files): Map<string, string> {
  const first = firstFiles(others)
  const atStart = (page?: string) => reachableFrom(build, page, ({ importedIds }) => importedIds)
  const ever = (page?: string) =>
    reachableFrom(build, page, ({ importedIds, dynamicallyImportedIds }) => [
      ...importedIds,
      ...dynamicallyImportedIds,
    ])
  const asking = new Set(Object.values(first).flatMap((file) => [...atStart(file)]))
  const base = atStart(login)
  const pages = Object.entries(others).map(([name, page]) => ({
    name,
    start: atStart(page),
    ever: ever(page),
    isLarge: `${name}-first` in first,
  }))
  const fileOf = (id: string) => {
    if (asking.has(id)) return 'client'
    if (base.has(id)) return 'base'
    const starting = pages.filter(({ start }) => start.has(id))
    const [page, another] = starting
    if (another) return starting.some(({ name }) => light.has(name)) ? 'light' : 'shared'
    const later = pages.filter((other) => other !== page && other.ever.has(id))
    const large = later.filter(({ isLarge }) => isLarge).map(({ name }) => name)
    return [page!.name, ...(large.length || !later.length ? large : ['others'])].join('_')
  }
  // The pages' own entry modules run as soon as they load, so they stay in separate files.
  const modules = pages
    .flatMap(({ isLarge, start }) => (isLarge ? [...start] : []))
    .filter((id) => !/\/(index\.html|main\.ts)$/.test(id))
  return new Map([
    ...modules.map((id) => [id, fileOf(id)] as const),
    ...Object.entries(first).map(([name, file]) => [file, name] as const),
  ])
}

/** Returns a module and all modules that can be reached from it through `next`. */
function reachableFrom(
  build: Build,
  start: string | undefined,
  next: (module: Module) => string[],
): Set<string> {
  const found = new Set(start ? [start] : [])
  for (const id of found) {
    const module = build.getModuleInfo(id)
    for (const other of module ? next(module) : []) found.add(other)
  }
  return found
}
