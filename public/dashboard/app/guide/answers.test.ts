/*
 * Keeps the guide in step with the screens: each label that an answer sets in bold must occur in
 * the sources of the dashboard or the shared folder. It compares plain text and renders nothing.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { app, ownTrainee, type Trainee } from '../../state.ts'
import { guide } from './answers.ts'

vi.mock('../../../backend.ts', () => ({ sb: {} }))
vi.mock('../../../settings.ts', () => ({ settings: { adminEmail: 'owner@example.test' } }))
vi.stubGlobal('requestAnimationFrame', () => 1)

const PUBLIC = join(import.meta.dirname, '../../..')

/**
 * Leaves out the tests and the answers themselves; otherwise every label would be found in the
 * guide's own text.
 */
const sourcesIn = (folder: string): string =>
  readdirSync(join(PUBLIC, folder), { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.test)\.ts$/.test(name) && !name.endsWith('guide/answers.ts'))
    .map((name) => readFileSync(join(PUBLIC, folder, name), 'utf8'))
    .join('\n')

test('every label that the guide mentions exists on a screen', () => {
  ownTrainee.know(app, { coach_email: 'owner@example.test' } as Trainee)
  // Leaves out inserted words, such as the coach's title, on both sides.
  const screens = ['dashboard', 'shared']
    .map(sourcesIn)
    .join('\n')
    .replace(/\$\{\w+\}/g, '')
  const answers = guide().flatMap(([, , all]) => Object.values(all).map(({ strings }) => strings.join('')))
  const names = answers.flatMap((text) => [...text.matchAll(/<b>(.*?)<\/b>/g)].map(([, name]) => name!))
  // Without this, a change of markup that left no labels to find would let the test pass on an
  // empty list.
  expect(names.length).toBeGreaterThan(40)
  // Ignores icons: the sources keep them apart from the label, and some are drawn as SVG.
  const words = names.map((name) => name.replace(/[^\p{L}׳״\-? ]/gu, '').trim()).filter(Boolean)
  // Lists the labels that weren't found, so a failure names them.
  expect(words.filter((word) => !screens.includes(word))).toEqual([])
})
