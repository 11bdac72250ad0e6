/*
 * Checks what a profile save writes: the loaded row and the typed one both pass through asStored,
 * and changedFields keeps the differences.
 */
import { expect, test } from 'vitest'
import { changedFields } from '../../../../domain/draft.ts'
import type { Trainee } from '../../state.ts'
import { asStored } from './fields.ts'

const loaded = {
  name: 'אורי "הגבוה" כהן',
  phone: null,
  gender: null,
  age: 29,
  height: 178,
  current_weight: 81.5,
  body_fat: null,
  goal: 'peak_week',
  activity_level: null,
  enhancement_status: null,
  target_calories: 2400,
  target_protein: 160,
} as Trainee

// In the first case the phone is null before and ' ' after. Both are stored as null, so nothing is
// written.
test.each<[string, Partial<Trainee>, Partial<Trainee>]>([
  ['nothing', { phone: ' ' }, {}],
  ['a text without surrounding spaces', { name: ' אורי ' }, { name: 'אורי' }],
  ['null, not 0, for a cleared weight', { current_weight: null }, { current_weight: null }],
  ['null for a choice that was cleared', { goal: '' }, { goal: null }],
])('a saved profile writes %s', (_what, typed, written) =>
  expect(changedFields(asStored(loaded), asStored({ ...loaded, ...typed }))).toEqual(written),
)
