import { expect, test } from 'vitest'
import { follow, isTyped } from './draft.ts'

const opened = { address: 'חיפה', prices: { month: 450, year: 4000 }, plans: [{ price: 1 }, { price: 2 }] }

test.each<[string, object, object, object]>([
  ['an untouched form shows what another device has stored', {}, { address: 'עכו' }, { address: 'עכו' }],
  ['what was typed stays', { address: 'יפו' }, { address: 'עכו' }, { address: 'יפו' }],
  [
    'one price of a list is typed, another one is stored',
    { prices: { month: 450, year: 4500 } },
    { prices: { month: 500, year: 4000 } },
    { prices: { month: 500, year: 4500 } },
  ],
  [
    'a price is taken out, another one comes in',
    { prices: { month: 450 } },
    { prices: { month: 450, year: 4000, half: 2400 } },
    { prices: { month: 450, half: 2400 } },
  ],
  [
    'a plan is added behind those that were changed elsewhere',
    { plans: [{ price: 1 }, { price: 2 }, { price: 3 }] },
    { plans: [{ price: 10 }, { price: 2 }] },
    { plans: [{ price: 10 }, { price: 2 }, { price: 3 }] },
  ],
  ['a plan that is gone elsewhere stays gone', {}, { plans: [{ price: 2 }] }, { plans: [{ price: 2 }] }],
])('%s', (_rule, typed, stored, shown) => {
  const draft = { opened, typed: { ...opened, ...typed } }
  follow(draft, { ...opened, ...stored })
  expect(draft.typed).toEqual({ ...opened, ...shown })
  expect(isTyped(draft)).toBe(Object.keys(typed).length > 0)
})
