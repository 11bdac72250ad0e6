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

/** In which file each module travels: the groups that the build is given. */
export function firstCode(pages: Files) {
  const first = firstFiles(pages)
  // The first that asks takes along what its code needs: what is shared has to come before those who share it.
  const order = [
    'client',
    ...Object.keys(first),
    ...['base', 'shared', 'trainee-lent', 'panel-lent', 'editors-lent'],
    ...['editors', 'trainee', 'panel', 'own-plan'],
  ]
  let files: Map<string, string> | undefined
  return order.map((file) => ({
    name(id: string, build: Build) {
      files ??= sorted(build, pages, first)
      return files.get(id) === file ? file : null
    },
    debugName: file,
  }))
}

/**
 * `client` asks the first questions, `base` is what the sign-in page needs too. What another page needs later on has a
 * file of its own, or that page would bring along all of this one's start, with its style.
 */
function sorted(build: Build, pages: Files, first: Files): Map<string, string> {
  const { login, dashboard, coach, 'own-plan': ownPlan, ...others } = pages
  const atStart = (page?: string) => reached(build, page, ({ importedIds }) => importedIds)
  const ever = (page?: string) =>
    reached(build, page, ({ importedIds, dynamicallyImportedIds }) => [
      ...importedIds,
      ...dynamicallyImportedIds,
    ])
  const asking = new Set(Object.values(first).flatMap((file) => [...atStart(file)]))
  const base = atStart(login)
  const large = [dashboard, coach, ownPlan].map(atStart)
  const [trainee, panel] = large
  const rest = new Set(Object.values(others).flatMap((page) => [...atStart(page)]))
  const restEver = [ownPlan, ...Object.values(others)].map(ever)
  const [traineeEver, panelEver] = [ever(dashboard), ever(coach)]
  const isLent = (id: string, users: Set<string>[]) => users.some((page) => page.has(id))
  const fileOf = (id: string) => {
    if (asking.has(id)) return 'client'
    if (base.has(id)) return 'base'
    if (rest.has(id) || large.filter((page) => page.has(id)).length > 1) return 'shared'
    if (trainee!.has(id)) return isLent(id, [panelEver, ...restEver]) ? 'trainee-lent' : 'trainee'
    if (panel!.has(id)) return isLent(id, [traineeEver, ...restEver]) ? 'panel-lent' : 'panel'
    return traineeEver.has(id) ? 'editors-lent' : panelEver.has(id) ? 'editors' : 'own-plan'
  }
  // The pages themselves begin to run when they load, and have files of their own.
  const shared = large.flatMap((page) => [...page]).filter((id) => !/\/(index\.html|main\.ts)$/.test(id))
  return new Map([
    ...shared.map((id) => [id, fileOf(id)] as const),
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
