/** The values in the profile form of a trainee's card. */
import { addDays, daysBetween } from '../../../../domain/calendar.ts'
import { editForm, followRow, isChanged, newForm, type ProfileForm } from '../../../shared/profile/form.ts'
import { changes, type Profile } from '../../../shared/profile/values.ts'
import { recordOf } from '../../../ui/sections.ts'
import { type Editor, watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { changeTrainee, type Trainee } from '../../state.ts'

export interface Form extends ProfileForm {
  card: Card
}

const formFor = recordOf((card: Card): Form => ({ card, ...newForm(card.trainee) }))

/** Returns the card's form, updated from the trainee's row. Values that the coach has typed are kept. */
export function formOf(card: Card): Form {
  const form = formFor(card)
  followRow(form, card.trainee)
  return form
}

export const profileEditor: Editor = { isUnsaved: () => cardIsOpen() && isChanged(formOf(openCard())) }
watchUnsaved(profileEditor)

/**
 * Call when another part of the card has stored values that the form shows. They replace typed ones, because the form's
 * next save would otherwise undo them.
 */
export function storedElsewhere(card: Card, change: Partial<Profile>): void {
  changeTrainee(card.email, change)
  if (card.isOpen()) editForm(formOf(card), change)
}

/** Call when a freeze has moved the stored end of coaching. An end that is typed but not saved moves as far. */
export function frozenElsewhere(card: Card, row: Trainee): void {
  const typed = changes(formOf(card).loaded, formOf(card).typed).coaching_end // first: both may be equal afterwards
  const days = daysBetween(card.trainee.coaching_end, row.coaching_end)
  changeTrainee(card.email, row)
  if (typed) editForm(formOf(card), { coaching_end: addDays(typed, days) })
}
