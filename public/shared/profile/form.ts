/** The state of a profile form: the trainee's stored row, and what the user has typed since it was opened. */
import { willRenew } from '../../../domain/coaching-period.ts'
import { editing } from '../../rows/editing.ts'
import { recordOf } from '../../ui/sections.ts'
import { asStored, followRow, type Profile, profileOf } from './values.ts'

export interface ProfileForm<Card = object> {
  /** The opening of the trainee's card that the form is on. */
  readonly card: Card
  /** The trainee's account as the page shows it. Another object whenever it has changed. */
  readonly account: unknown
  /** The values in the form. Ask for them in event handlers: the row may have changed since the last rendering. */
  readonly typed: Profile
  readonly stored: Profile
  /** Whether the nightly job would renew the trainee with these values. */
  renews(values: Profile): boolean
  /** Error messages by field. */
  mistakes: Partial<Record<keyof Profile, string>>
  type(change: Partial<Profile>): void
  /** The columns that the user has changed, with the values to store. */
  changes(): Partial<Profile>
  isChanged(): boolean
  /** Call after a save of these columns that got no answer. */
  isUnknown(sent: Partial<Profile>): void
  /** Drops the user's changes. */
  reset(): void
}

interface Options<Card> {
  accountOf?(card: Card): unknown
  /** Whether this coach works here. Without a coach, nobody is renewed. */
  worksHere?(coach: string | null): boolean
}

/** Returns the function that finds a card's form. `rowOf` returns the trainee's row, which must have loaded. */
export function profileForms<Card extends object>(
  rowOf: (card: Card) => Profile,
  { accountOf, worksHere = () => true }: Options<Card> = {},
): (card: Card) => ProfileForm<Card> {
  const form = editing({ of: rowOf }, profileOf, { asStored, merge: followRow })
  return recordOf(
    (card): ProfileForm<Card> => ({
      card,
      get account() {
        return accountOf?.(card)
      },
      get typed() {
        return form.draft(card)!.typed
      },
      get stored() {
        return form.draft(card)!.opened
      },
      renews: (values) => worksHere(values.coach_email) && willRenew(values),
      mistakes: {},
      type(change) {
        for (const field of Object.keys(change)) delete this.mistakes[field as keyof Profile]
        form.type(card, change)
      },
      changes: () => form.changes(card),
      isChanged: () => form.isTyped(card),
      isUnknown: (sent) => form.isUnknown(card, sent),
      reset: () => form.reset(card),
    }),
  )
}
