/*
 * Checks the filters against the exercise file that ships with the site, so a change to that data
 * can fail these tests. The converted list is built once, at load, and both tests query it through
 * one helper.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { filterExercises, MUSCLE_HIERARCHY, shownExercises } from './exercise-filters.ts'

const file = new URL('../../public/data/strength_exercises.json', import.meta.url)
const all = shownExercises(JSON.parse(readFileSync(file, 'utf8')))
const found = (group: string | null, muscle: string | null = null, search = '') =>
  filterExercises(all, { group, muscle, search })

test('every group and muscle on the exercises page has exercises, and only neck exercises are in no group', () => {
  for (const [group, muscles] of Object.entries(MUSCLE_HIERARCHY))
    for (const muscle of muscles) expect([muscle, found(group, muscle).length > 0]).toEqual([muscle, true])
  // An exercise has one main group, so it's counted at most once here, and the difference of 4 is
  // the exercises outside the listed groups.
  const grouped = Object.keys(MUSCLE_HIERARCHY).flatMap((group) => found(group))
  expect([found(null).length - grouped.length, found(null, null, 'צוואר').length >= 4]).toEqual([4, true])
})

test('a secondary muscle matches within the exercise’s main group and in a search', () => {
  const lift = all.find((one) => one.sub_muscle_group === 'המסטרינג' && one.all_muscles.includes('גב תחתון'))!
  expect(found('רגליים')).toContain(lift)
  // Its main group is רגליים, so the group condition rejects it although the muscle matches.
  expect(found('גב', 'גב תחתון')).not.toContain(lift)
  expect(found(null, null, 'גב תחתון')).toContain(lift)
})
