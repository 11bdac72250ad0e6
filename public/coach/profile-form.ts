/** The values in the profile form of a trainee's card. */
import { addDays, daysBetween } from '../../domain/calendar.ts'
import { type ProfileForm, profileForms } from '../shared/profile/form.ts'
import type { Profile } from '../shared/profile/values.ts'
import { type Card, watchEditor } from './card.ts'
import { money } from './money.ts'
import { changeTrainee, type Trainee } from './state.ts'

export type Form = ProfileForm<Card>

export const formOf = profileForms((card: Card) => card.trainee, { accountOf: money.of })

export const profileEditor = watchEditor((card) => formOf(card).isChanged())

/** Call when another part of the card has stored these values. Otherwise, the form's next save would undo them. */
export function storedElsewhere(card: Card, change: Partial<Profile>): void {
  changeTrainee(card.email, change)
  if (card.isOpen()) formOf(card).type(change)
}

/** Call when a freeze has moved the stored end of coaching. An end that is typed but not saved moves as far. */
export function frozenElsewhere(card: Card, row: Trainee): void {
  const typed = formOf(card).changes().coaching_end // first: both may be equal afterwards
  const days = daysBetween(card.trainee.coaching_end, row.coaching_end)
  changeTrainee(card.email, row)
  if (typed) formOf(card).type({ coaching_end: addDays(typed, days) })
}
