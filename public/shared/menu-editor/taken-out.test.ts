/*
 * Checks that foods taken out of a plan can be put back after the plan was edited. Each case takes
 * the fish out of an evening and a morning meal, restores the untouched result, then restores it
 * again with tea added to the evening.
 */
import { expect, test } from 'vitest'
import { type Meal, newItem } from '../../../domain/nutrition/menu.ts'
import { withoutAvoided } from '../../../domain/nutrition/menu-avoided.ts'
import { keyOf, withOwnKeys } from '../../ui/records.ts'
import { withTakenOut } from './taken-out.ts'

const foods = (...names: string[]) => names.map((food) => ({ ...newItem(), food }))
const option = (...names: string[]) => ({ label: 'אופציה 2', items: foods(...names) })
/**
 * One string for the main foods, then one for each option.
 */
const namesIn = ({ items, variants = [] }: Meal) =>
  [items, ...variants.map((option) => option.items)].map((foods) => foods.map(({ food }) => food).join(' + '))

test.each([
  ['one food', { items: foods('טונה', 'אורז') }, ['אורז + תה + טונה']],
  ['an option', { items: foods('אורז'), variants: [option('סלמון')] }, ['אורז + תה', 'סלמון']],
  ['all food', { items: foods('טונה') }, ['תה + טונה']],
  [
    'all food, so that an option took its place',
    { items: foods('טונה'), variants: [option('ביצה'), option('סלמון')] },
    ['טונה', 'ביצה + תה', 'סלמון'],
  ],
])('a meal that had lost %s gets it back, and keeps what was added since', (_, lost, whole) => {
  const before = withOwnKeys([
    { meal: 'ערב', ...lost },
    { meal: 'בוקר', items: foods('טונה') },
  ] as Meal[])
  before.forEach(keyOf)
  const after = withOwnKeys(withoutAvoided(before, ['דגים']).plan)
  const takenOut = { names: [], before, after }
  expect(withTakenOut(after, takenOut)).toEqual(before)
  const [evening, morning] = after as [Meal, Meal]
  // Tea joins whatever is now the main list. In the last case that is the egg option, so tea stays
  // with the egg when tuna returns to first place.
  const edited = [{ ...evening, items: [...evening.items, ...foods('תה')] }, morning]
  expect(withTakenOut(edited, takenOut).map(namesIn)).toEqual([whole, ['טונה']])
})
