/*
 * Checks when a proposed menu warns that foods are allowed again: null changes nothing, while an
 * empty list allows everything.
 */
import { expect, test } from 'vitest'
import { liftedNote } from './menu-avoided.ts'

// Nuts include almonds, so replacing almonds with nuts allows nothing again.
test.each<[string, string[], string[] | null, string]>([
  ['leaves the list as it is', ['אגוזים'], null, ''],
  ['adds to it', ['אגוזים', 'זזזז'], ['אגוזים', 'זזזז', 'חלב'], ''],
  ['names more than before', ['שקדים'], ['אגוזים'], ''],
  ['allows a food again', ['אגוזים', 'חלב'], ['חלב'], '⚠️ יהיה שוב מותר למתאמן: אגוזים'],
  ['allows all of it', ['אגוזים', 'חלב'], [], '⚠️ יהיה שוב מותר למתאמן: אגוזים, חלב'],
])('a proposed menu that %s', (_, before, after, note) => expect(liftedNote(before, after)).toBe(note))
