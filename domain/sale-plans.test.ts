/*
 * Checks which sale plans a trainee is offered, and that plans survive being stored and read
 * again. Both tests start from the same stored document, which mixes fixed plans, extra plans and
 * one without a price.
 */
import { expect, test } from 'vitest'
import { newSalePlan, offersFor, readSalePlans, storedSalePlans } from './sale-plans.ts'

const stored = {
  plan_1: { price: 600, desc: 'הכל' },
  plan_3: { price: '1500', featured: true },
  plan_6: { price: 2700, gender: 'female' },
  extra_plans: [
    { months: 12, price: 4800 },
    { months: 3, price: 1400, desc: 'לזוגות' },
    { months: 2, price: 0 },
  ],
}

test.each([
  [null, [1, 3, 3, 6, 12]], // the owner's form asks for no gender
  ['', [1, 3, 3, 6, 12]],
  ['male', [1, 3, 3, 12]],
  ['female', [1, 3, 3, 6, 12]],
  ['נקבה', [1, 3, 3, 6, 12]],
])('the gender %s is offered plans of these months: %j', (gender, months) => {
  const offers = offersFor(stored, gender)
  // Offers are sorted by months, not by their stored order. The extra plan for 2 months is missing
  // because its price is 0.
  expect(offers.map((offer) => offer.months)).toEqual(months)
  expect(offers[1]).toMatchObject({ price: 1500, featured: true }) // the fixed plan comes before the extra one
})

test('empty plans are not offered, and a stored document reads the same again', () => {
  for (const empty of [null, {}, [], { plan_1: 'x', extra_plans: 3 }])
    expect(offersFor(empty, 'male')).toEqual([])
  const plans = readSalePlans(stored)
  // The first added plan sets neither months nor price, the second only months and the third only
  // a price. None of them may be stored.
  plans.extra.push(
    newSalePlan('new'),
    { ...newSalePlan('free'), months: 12 },
    { ...newSalePlan('endless'), price: 90 },
  )
  const again = storedSalePlans(plans)
  expect(again.extra_plans).toHaveLength(2)
  expect(readSalePlans(again)).toEqual({
    ...readSalePlans(stored),
    extra: readSalePlans(stored).extra.slice(0, 2),
  })
})
