/**
 * Checks that imports go one way: a page imports its features, never the other way round, and no page imports another.
 * Each part can then be read, changed or moved without all the others.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { expect, test } from 'vitest'

const root = join(import.meta.dirname, '..')

const modules = ['public', 'domain', 'backend', 'functions', 'example', 'exercise-clips', 'commands', 'tests']
  .flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((path) => join(folder, path)),
  )
  .filter((path) => path.endsWith('.ts') && !path.endsWith('.test.ts'))

/** The modules that each module imports, including types and dynamic imports. */
const needs = new Map(
  modules.map((path) => {
    const text = readFileSync(join(root, path), 'utf8')
    const named = text.matchAll(
      /^(?:import|export)\b[^'"]*['"](\.[^'"]+\.ts)['"]|\bimport\('(\.[^']+\.ts)'\)/gm,
    )
    return [
      path,
      [...named].map(([, now, later]) => relative(root, join(root, dirname(path), (now ?? later)!))),
    ]
  }),
)

/** Returns the first circle of imports, or an empty list. */
function circle(): string[] {
  const done = new Set<string>()
  const follow = (module: string, way: string[]): string[] => {
    if (way.includes(module)) return [...way.slice(way.indexOf(module)), module]
    if (done.has(module)) return []
    for (const next of needs.get(module) ?? []) {
      const found = follow(next, [...way, module])
      if (found.length) return found
    }
    done.add(module)
    return []
  }
  for (const module of modules) {
    const found = follow(module, [])
    if (found.length) return found
  }
  return []
}

test('no module imports itself, directly or through others', () => {
  expect(circle()).toEqual([])
})

const isPage = (folder: string): boolean =>
  folder !== 'ui' && existsSync(join(import.meta.dirname, folder, 'index.html'))

const pageOf = (path: string): string => path.split('/')[path.startsWith('public/') ? 1 : 0]!

test.each([
  ['no page imports another page', (from: string, to: string) => isPage(to) && to !== from],
  [
    'modules in domain import only each other',
    (from: string, to: string) => from === 'domain' && to !== 'domain',
  ],
])('%s', (_rule, isWrong) => {
  const wrong = [...needs].flatMap(([module, needed]) =>
    needed.filter((other) => isWrong(pageOf(module), pageOf(other))).map((other) => `${module} → ${other}`),
  )
  expect(wrong).toEqual([])
})
