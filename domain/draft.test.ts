/*
 * Runs a form's draft through changes stored by another device, and then through a save. Each
 * merge case starts from the same opened document, overlays what was typed and what was stored,
 * and checks both the merged form and the fields that a save would send.
 */
import { expect, test } from 'vitest'
import { changedFields, emptySaved, follow } from './draft.ts'

const plan = (id: string, price: number, text = '') => ({ id, price, text })
/**
 * Plan 9 stands before plan 1. As bare object keys these ids would be sorted to 1, 9, so the
 * expected lists also check that merging keeps the order.
 */
const opened = {
  address: 'חיפה',
  prices: { month: 450, year: 4000 },
  plans: [plan('9', 1), plan('1', 2)],
  days: [{ menu: '' }, { menu: '' }],
}

// Each row holds a title, then the fields that differ from `opened` in the form, in the newly
// stored data and in the merged result.
test.each<[string, object, object, object]>([
  ['an untouched form shows values stored by another device', {}, { address: 'עכו' }, { address: 'עכו' }],
  ['typed values are kept', { address: 'יפו' }, { address: 'עכו' }, { address: 'יפו' }],
  [
    'one price is edited in the form, another one on another device',
    { prices: { month: 450, year: 4500 } },
    { prices: { month: 500, year: 4000 } },
    { prices: { month: 500, year: 4500 } },
  ],
  [
    'one price is removed in the form, another one added on another device',
    { prices: { month: 450 } },
    { prices: { month: 450, year: 4000, half: 2400 } },
    { prices: { month: 450, half: 2400 } },
  ],
  [
    'a plan is added in the form, another one added and one changed on another device',
    { plans: [...opened.plans, plan('form', 3)] },
    { plans: [plan('9', 10), plan('1', 2), plan('device', 4)] },
    { plans: [plan('9', 10), plan('1', 2), plan('device', 4), plan('form', 3)] },
  ],
  [
    'the second plan is edited in the form, the first one removed on another device',
    { plans: [plan('9', 1), plan('1', 2, 'new')] },
    { plans: [plan('1', 20)] },
    { plans: [plan('1', 20, 'new')] },
  ],
  [
    'the first plan is removed in the form, the second one changed on another device',
    { plans: [plan('1', 2)] },
    { plans: [plan('9', 1), plan('1', 20)] },
    { plans: [plan('1', 20)] },
  ],
  [
    'two days of a week are edited, one here and one on another device',
    { days: [{ menu: '' }, { menu: 'דג' }] },
    { days: [{ menu: 'עוף' }, { menu: '' }] },
    { days: [{ menu: 'עוף' }, { menu: 'דג' }] },
  ],
])('%s', (_rule, typed, stored, shown) => {
  const draft = { opened, typed: { ...opened, ...typed } }
  follow(draft, { ...opened, ...stored })
  expect(draft.typed).toEqual({ ...opened, ...shown })
  // `follow` has made the stored data the new `opened`, so only fields with the user's own edits
  // still differ.
  expect(Object.keys(changedFields(draft.opened, draft.typed))).toEqual(Object.keys(typed))
})

test('after a save, a form is emptied except for what the user has typed since', () => {
  const form = { amount: 50 as number | null, category: 'ציוד', day: '2026-12-28' }
  const sent = { ...form }
  form.amount = 70
  // The amount went from 50 to 70 after sending, so it stays; `day` stays because the blank values
  // don't name it.
  emptySaved(form, sent, { amount: null, category: '' })
  expect(form).toEqual({ amount: 70, category: '', day: '2026-12-28' })
})
