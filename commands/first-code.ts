/**
 * What a page begins with. Its `first.ts` asks for what its first screen waits for: a file of its own, which runs before
 * the page's other code. And what the large pages need before they show anything travels in a few files, not in forty: on
 * a long line each file costs a journey.
 */
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Plugin } from 'vite'

/** Files by name: of each page, its `index.html`. */
type Files = Record<string, string>

/** Of the pages that have one. */
export function firstFiles(pages: Files): Files {
  const found = Object.entries(pages).map(([name, page]) => [
    `${name}-first`,
    join(dirname(page), 'first.ts'),
  ])
  return Object.fromEntries(found.filter(([, path]) => existsSync(path!)))
}

/** Puts a page's `first.ts` before its other code. */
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
 * The files of the build, by their names: `own-plan_coach` is code that the page `own-plan` starts with and `coach` loads
 * later. A file takes along whatever its code needs, so the more pages share one, the earlier it comes.
 */
const order = [/^client$/, /-first$/, /^base$/, /^shared$/, /_.+_/, /_/, /./]

/** Says in which file each module travels: the groups that the build is given. */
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
 * `client` asks the first questions, `base` is what the sign-in page needs too, `shared` what several pages start with.
 * Each page with a `first.ts` has the rest of its start in a file of its own, without what other pages load later on:
 * they would get all of this page's start with it, and its style.
 */
function sorted(build: Build, { login, ...others }: Files): Map<string, string> {
  const first = firstFiles(others)
  const atStart = (page?: string) => reached(build, page, ({ importedIds }) => importedIds)
  const ever = (page?: string) =>
    reached(build, page, ({ importedIds, dynamicallyImportedIds }) => [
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
    const [page, another] = pages.filter(({ start }) => start.has(id))
    if (another) return 'shared'
    const later = pages.filter((other) => other !== page && other.ever.has(id))
    const large = later.filter(({ isLarge }) => isLarge).map(({ name }) => name)
    return [page!.name, ...(large.length || !later.length ? large : ['others'])].join('_')
  }
  // The pages themselves begin to run when they load, and have files of their own.
  const modules = pages
    .flatMap(({ isLarge, start }) => (isLarge ? [...start] : []))
    .filter((id) => !/\/(index\.html|main\.ts)$/.test(id))
  return new Map([
    ...modules.map((id) => [id, fileOf(id)] as const),
    ...Object.entries(first).map(([name, file]) => [file, name] as const),
  ])
}

/** All modules to which one leads. */
function reached(build: Build, start: string | undefined, next: (module: Module) => string[]): Set<string> {
  const found = new Set(start ? [start] : [])
  for (const id of found) {
    const module = build.getModuleInfo(id)
    for (const other of module ? next(module) : []) found.add(other)
  }
  return found
}
