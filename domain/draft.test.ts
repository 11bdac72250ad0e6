import { expect, test } from 'vitest'
import { follow, isTyped } from './draft.ts'

const opened = { address: 'חיפה', prices: { month: 450, year: 4000 }, plans: [{ price: 1 }, { price: 2 }] }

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
    'a plan is added in the form after plans that another device changed',
    { plans: [{ price: 1 }, { price: 2 }, { price: 3 }] },
    { plans: [{ price: 10 }, { price: 2 }] },
    { plans: [{ price: 10 }, { price: 2 }, { price: 3 }] },
  ],
  [
    'a plan removed on another device stays removed',
    {},
    { plans: [{ price: 2 }] },
    { plans: [{ price: 2 }] },
  ],
])('%s', (_rule, typed, stored, shown) => {
  const draft = { opened, typed: { ...opened, ...typed } }
  follow(draft, { ...opened, ...stored })
  expect(draft.typed).toEqual({ ...opened, ...shown })
  expect(isTyped(draft)).toBe(Object.keys(typed).length > 0)
})
