/**
 * The plans that a coach offers to trainees who renew, stored as one JSON document in the coach's row. Older documents
 * may break any rule in this file.
 */
import { isWoman } from './genders.ts'
import { numberOf, recordIn, textOf } from './json.ts'
import { counted } from './numbers.ts'

export const AUDIENCES = [
  ['all', '👥 כולם'],
  ['male', '♂ גברים'],
  ['female', '♀ נשים'],
] as const

type Audience = (typeof AUDIENCES)[number][0]

export interface SalePlan {
  /** Unique among the coach's plans. Stored with extra plans, so that two devices can change different ones. */
  id: string
  months: number
  /** Whole shekels. 0: not offered. */
  price: number
  /** What the plan includes; may be empty. */
  desc: string
  featured: boolean
  gender: Audience
}

export interface SalePlans {
  /** The coach's payment page. */
  bit_link: string
  /** The plans of 1, 3 and 6 months. Always all three, even when they are not offered. */
  fixed: SalePlan[]
  extra: SalePlan[]
}

const FIXED_MONTHS = [1, 3, 6] as const

export const periodLabel = (months: number): string => counted(months, 'חודש אחד', 'חודשים')

/** Shorter labels for lists. */
export const SHORT_PERIODS: Readonly<Record<number, string>> = { 1: 'חודש', 3: '3 חודשים', 6: '6 חודשים' }

export const newSalePlan = (id: string): SalePlan => planOf({}, id)

export const allPlans = ({ fixed, extra }: SalePlans): SalePlan[] => [...fixed, ...extra]

const whole = (value: unknown): number => Math.max(0, Math.trunc(numberOf(value)))

function planOf(stored: unknown, id: string): SalePlan {
  const plan = recordIn(stored)
  return {
    id,
    months: whole(plan.months),
    price: whole(plan.price),
    desc: textOf(plan.desc),
    featured: plan.featured === true,
    gender: plan.gender === 'male' || plan.gender === 'female' ? plan.gender : 'all',
  }
}

export function readSalePlans(stored: unknown): SalePlans {
  const document = recordIn(stored)
  return {
    bit_link: textOf(document.bit_link),
    fixed: FIXED_MONTHS.map((months) => {
      const id = `plan_${months}`
      return { ...planOf(document[id], id), months }
    }),
    // Plans stored without an id get the same one on every device: their index.
    extra: Array.isArray(document.extra_plans)
      ? document.extra_plans.map((plan, index) => planOf(plan, textOf(recordIn(plan).id) || `extra_${index}`))
      : [],
  }
}

export const isComplete = ({ months, price }: SalePlan): boolean => months > 0 && price > 0

/** Returns the document to store. Leaves out extra plans without a length or a price. */
export function storedSalePlans({ bit_link, fixed, extra }: SalePlans): Record<string, unknown> {
  const trimmed = (plan: SalePlan) => ({ ...plan, desc: plan.desc.trim() })
  return {
    bit_link: bit_link.trim(),
    ...Object.fromEntries(fixed.map(trimmed).map(({ id, months: _, ...plan }) => [id, plan])),
    extra_plans: extra.filter(isComplete).map(trimmed),
  }
}

/** Returns null if it isn't known. */
export function audienceOf(gender: string | null | undefined): Audience | null {
  if (isWoman(gender)) return 'female'
  return gender?.trim() ? 'male' : null
}

/**
 * Returns the plans offered to a trainee, shortest first. Of plans with the same length, the fixed one comes first.
 * Trainees whose gender isn't known are offered all of them.
 */
export function offersFor(stored: unknown, gender: string | null | undefined): SalePlan[] {
  const audience = audienceOf(gender)
  return allPlans(readSalePlans(stored))
    .filter((plan) => isComplete(plan) && (!audience || plan.gender === 'all' || plan.gender === audience))
    .sort((one, other) => one.months - other.months)
}
