/** The profile form of the open card. */
import { addDays, daysBetween } from '../../../../domain/calendar.ts'
import { followRow, isChanged, newForm, type ProfileForm, type } from '../../../shared/profile/form.ts'
import { changes, type Profile } from '../../../shared/profile/values.ts'
import { recordOf } from '../../../ui/sections.ts'
import { type Editor, watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { changeTrainee, type Trainee } from '../../state.ts'

export interface Form extends ProfileForm {
  card: Card
}

const formFor = recordOf((card: Card): Form => ({ card, ...newForm(card.trainee) }))

/** The card's form, up to date with its trainee's row. What the coach typed into it stays. */
export function formOf(card: Card): Form {
  const form = formFor(card)
  followRow(form, card.trainee)
  return form
}

export const profileEditor: Editor = { isUnsaved: () => cardIsOpen() && isChanged(formOf(openCard())) }
watchUnsaved(profileEditor)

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
