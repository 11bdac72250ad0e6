/**
 * All features of a page share its style sheets. So each rule of a feature must begin with an id, or with a class that
 * only this feature's templates use. Below that, names are free.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'

const files = (page: string, ending: string) =>
  readdirSync(join(import.meta.dirname, page), { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith(ending))
    .map((path) => join(page, path))
    .map((path) => ({ path, text: readFileSync(join(import.meta.dirname, path), 'utf8') }))

/** Returns the classes that a module's templates use. */
const usedClasses = (module: string): string[] =>
  [...module.matchAll(/\bclass=(?:"([^"]*)"|\$\{`([^`]*)`\})/g)].flatMap(([, plain, built]) =>
    (plain ?? built!).replace(/\$\{.*?\}/g, ' ').split(/\s+/),
  )

/** Returns the id or class that each top-level rule begins with. Nested rules are indented. */
const firstSelectors = (sheet: string): string[] =>
  [...sheet.matchAll(/^[^\s@}/*].*[{,]$/gm)].map(([rule]) => rule.match(/[.#][\w-]+/)?.[0] ?? rule)

test.each(['coach', 'dashboard', 'admin'])('no feature of %s styles what another feature renders', (page) => {
  const modules = [...files(page, '.ts'), ...files('ui', '.ts')].map(({ path, text }) => ({
    feature: dirname(path),
    classes: usedClasses(text),
  }))
  const isOwn = (name: string, feature: string) =>
    name.startsWith('#') ||
    (name.startsWith('.') &&
      modules.every((other) => other.feature === feature || !other.classes.includes(name.slice(1))))
  const foreign = files(page, '.css')
    .filter(({ path }) => !path.endsWith('paper.css')) // a printed document is a page of its own
    .flatMap(({ path, text }) =>
      firstSelectors(text)
        .filter((name) => !isOwn(name, dirname(path)))
        .map((name) => `${path}: ${name}`),
    )
  expect(foreign).toEqual([])
})

test('a dialog keeps its layout while it closes: its open state sets nothing but `display`', () => {
  const jumping = files('.', '.css').flatMap(({ path, text }) =>
    [...text.matchAll(/\[open\] \{([^{}]*)/g)]
      .filter(([, rules]) => /^\s*(grid|flex|gap|align|justify|padding)/m.test(rules!))
      .map(([rule]) => `${path}: ${rule}`),
  )
  expect(jumping).toEqual([])
})
