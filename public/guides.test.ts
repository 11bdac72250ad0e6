/** Guides quote the labels of buttons and lines. If you rename one, this test finds the guides that mention it. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

/** Keeps only letters and digits, because there are icons and numbers between the words. */
const wordsOf = (text: string): string =>
  ` ${text
    .replace(/&\w+;/g, ' ')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()} `

const read = (path: string): string => readFileSync(join(import.meta.dirname, path), 'utf8')

const files = ['coach', 'dashboard', 'login', 'shared', 'ui', '../domain'].flatMap((folder) =>
  readdirSync(join(import.meta.dirname, folder), { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith('.ts') && !/\.test\.ts$|^app\/guide\/|^static-page\//.test(path))
    .map((path) => join(folder, path)),
)
/** Names that are only read aloud or shown as tooltips help nobody to find a button. */
const unseen = /(aria-label|title)="[^"]*"/g
const screens = files.map((path) => wordsOf(read(path).replace(unseen, ' '))).join('\n')

test.each([
  'coach-guide/sections.ts',
  'guide/chapters.ts',
  'guide/page.ts',
  'dashboard/app/guide/answers.ts',
])('every label in %s is shown on a screen', (guide) => {
  const named = [...read(guide).matchAll(/<b>(.*?)<\/b>/g)].map(([, name]) => name!)
  const missing = named.filter((name) => wordsOf(name).trim() && !screens.includes(wordsOf(name)))
  expect(missing).toEqual([])
})
