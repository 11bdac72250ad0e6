/** What the trainee has typed into the forms of the nutrition tab. Only adding the food clears them. */
import { MEAL_TYPES } from '../../../../domain/nutrition/eaten.ts'
import type { Food } from '../../../../domain/nutrition/foods.ts'
import { VALUES, type Values } from '../../../../domain/nutrition/menu.ts'

type Amounts = Record<keyof Values, number | null>

const noAmounts = (): Amounts => Object.fromEntries(VALUES.map((value) => [value, null])) as Amounts

export const emptySearch = () => ({
  name: '',
  grams: null as number | null,
  /** The food chosen from the suggestions. */
  food: null as Food | null,
})

export const emptyManual = () => ({ name: '', values: noAmounts(), amount: null as number | null })

export const typed = {
  /** The meal that foods are added to. */
  meal: MEAL_TYPES[0] as (typeof MEAL_TYPES)[number],
  search: emptySearch(),
  manual: emptyManual(),
  manualIsOpen: false,
  /** Whether the typed values are per 100 g or per portion. */
  manualMode: 'per100' as 'per100' | 'unit',
}
