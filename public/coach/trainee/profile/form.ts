/** The profile form of the open card: what is typed, and what it was painted from. */

import { addDays, daysBetween, todayStr } from '../../../../domain/calendar.ts'
import { planEnd, planMonths } from '../../../../domain/prices.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { type Editor, watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { changeTrainee, type Trainee } from '../../state.ts'
import { changes, type Profile, profileOf, repainted } from './values.ts'

export interface Form {
  card: Card
  painted: Profile
  typed: Profile
  /** By field. */
  mistakes: Partial<Record<keyof Profile, string>>
}

const formFor = recordOf((card: Card): Form => {
  const row = profileOf(card.trainee)
  return { card, painted: row, typed: row, mistakes: {} }
})

/** The card's form, up to date with its trainee's row. What the coach typed into it stays. */
export function formOf(card: Card): Form {
  const form = formFor(card)
  const row = card.trainee
  form.typed = repainted(form.painted, form.typed, row)
  form.painted = profileOf(row)
  return form
}

export const isChanged = ({ painted, typed }: Form): boolean =>
  Object.keys(changes(painted, typed)).length > 0

export const profileEditor: Editor = { isUnsaved: () => cardIsOpen() && isChanged(formOf(openCard())) }
watchUnsaved(profileEditor)

export function type(form: Form, change: Partial<Profile>): void {
  form.typed = { ...form.typed, ...change }
  for (const field of Object.keys(change)) delete form.mistakes[field as keyof Profile]
  changed()
}

/**
 * Another part of the card has stored these for the trainee. The form shows them, whatever is typed there, or its next
 * save would take them back.
 */
export function storedElsewhere(card: Card, change: Partial<Profile>): void {
  changeTrainee(card.email, change)
  if (card.isOpen()) type(formOf(card), change)
}

/** A freeze has moved the stored end of the period: an end that is typed here moves along. */
export function frozenElsewhere(card: Card, row: Trainee): void {
  const typed = changes(formOf(card).painted, formOf(card).typed).coaching_end // also when a freeze makes both the same
  const days = daysBetween(card.trainee.coaching_end, row.coaching_end)
  changeTrainee(card.email, row)
  if (typed) type(formOf(card), { coaching_end: addDays(typed, days) })
}

/** The end of the period follows its start and its plan. A manual plan, or no start, leaves it as it is. */
export function syncClientEnd(
  form: Form,
  change: Pick<Partial<Profile>, 'coaching_start' | 'plan_type'>,
): void {
  const { coaching_start, plan_type, coaching_end } = { ...form.typed, ...change }
  type(form, { ...change, coaching_end: planEnd(coaching_start, plan_type) ?? coaching_end })
}

export function renewFromToday(form: Form): void {
  if (planMonths(form.typed.plan_type)) {
    syncClientEnd(form, { coaching_start: todayStr() })
    toast('התאריכים עודכנו לחידוש מהיום — לחץ שמור פרטים', 'info', { seconds: 5 })
  } else {
    toast('בחר סוג מנוי קודם', 'err')
  }
}
