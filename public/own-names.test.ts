/**
 * The style sheets of all features lie on one page. So each rule of a feature begins with an id, or with a class
 * that only this feature gives to what it draws. Under that name it may call things what it likes.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'

const files = (page: string, ending: string) =>
  readdirSync(join(import.meta.dirname, page), { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith(ending))
    .map((path) => join(page, path))
    .map((path) => ({ path, text: readFileSync(join(import.meta.dirname, path), 'utf8') }))

/** The classes that a module gives to what it draws. */
const given = (module: string): string[] =>
  [...module.matchAll(/\bclass=(?:"([^"]*)"|\$\{`([^`]*)`\})/g)].flatMap(([, plain, built]) =>
    (plain ?? built!).replace(/\$\{.*?\}/g, ' ').split(/\s+/),
  )

/** What each rule begins with. A rule that is no part of another stands at the start of its line. */
const begun = (sheet: string): string[] =>
  [...sheet.matchAll(/^[^\s@}/*].*[{,]$/gm)].map(([rule]) => rule.match(/[.#][\w-]+/)?.[0] ?? rule)

test.each(['coach', 'dashboard', 'admin'])('no feature of %s styles what another one draws', (page) => {
  const modules = [...files(page, '.ts'), ...files('ui', '.ts')].map(({ path, text }) => ({
    feature: dirname(path),
    classes: given(text),
  }))
  const isOwn = (name: string, feature: string) =>
    name.startsWith('#') ||
    (name.startsWith('.') &&
      modules.every((other) => other.feature === feature || !other.classes.includes(name.slice(1))))
  const foreign = files(page, '.css')
    .filter(({ path }) => !path.endsWith('paper.css')) // a printed document is a page of its own
    .flatMap(({ path, text }) =>
      begun(text)
        .filter((name) => !isOwn(name, dirname(path)))
        .map((name) => `${path}: ${name}`),
    )
  expect(foreign).toEqual([])
})

test('a window keeps its layout while it closes: open, it gets no more than its `display`', () => {
  const jumping = files('.', '.css').flatMap(({ path, text }) =>
    [...text.matchAll(/\[open\] \{([^{}]*)/g)]
      .filter(([, rules]) => /^\s*(grid|flex|gap|align|justify|padding)/m.test(rules!))
      .map(([rule]) => `${path}: ${rule}`),
  )
  expect(jumping).toEqual([])
})
