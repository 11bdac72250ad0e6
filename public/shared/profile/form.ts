/** The state of a profile form: the row that it was rendered from, and what the user has typed since. */
import { currentDay } from '../../../domain/calendar.ts'
import { planEnd, planMonths } from '../../../domain/prices.ts'
import { changed, redraw } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { changes, changesToSave, mistakes, type Profile, profileOf, withUnsavedInput } from './values.ts'

export interface ProfileForm {
  loaded: Profile
  typed: Profile
  /** Error messages by field. */
  mistakes: Partial<Record<keyof Profile, string>>
}

export function newForm(row: Profile): ProfileForm {
  const loaded = profileOf(row)
  return { loaded, typed: loaded, mistakes: {} }
}

/** Updates the form after the trainee's row has changed. Keeps what the user has typed. */
export function followRow(form: ProfileForm, row: Profile): void {
  form.typed = withUnsavedInput(form.loaded, form.typed, row)
  form.loaded = profileOf(row)
}

export const isChanged = ({ loaded, typed }: ProfileForm): boolean =>
  Object.keys(changes(loaded, typed)).length > 0

export function editForm(form: ProfileForm, change: Partial<Profile>): void {
  form.typed = { ...form.typed, ...change }
  for (const field of Object.keys(change)) delete form.mistakes[field as keyof Profile]
  changed()
}

/** Computes the end of the period from its start and plan. Keeps it if the plan is manual or there is no start. */
export function syncClientEnd(
  form: ProfileForm,
  change: Pick<Partial<Profile>, 'coaching_start' | 'plan_type'>,
): void {
  const { coaching_start, plan_type, coaching_end } = { ...form.typed, ...change }
  editForm(form, { ...change, coaching_end: planEnd(coaching_start, plan_type) ?? coaching_end })
}

export function renewFromToday(form: ProfileForm): void {
  if (planMonths(form.typed.plan_type)) {
    syncClientEnd(form, { coaching_start: currentDay() })
    toast('התאריכים עודכנו לחידוש מהיום — לחץ שמור פרטים', 'info', { seconds: 5 })
  } else {
    toast('בחר סוג מנוי קודם', 'err')
  }
}

/** Returns the columns to save. If one is invalid, shows the error, focuses its field and returns null. */
export function checkedChanges(form: ProfileForm, element: HTMLFormElement): Partial<Profile> | null {
  const change = changesToSave(form.loaded, form.typed)
  form.mistakes = mistakes(change)
  redraw()
  const wrong = element.querySelector<HTMLInputElement>('[aria-invalid="true"], input:invalid')
  const why = Object.values(form.mistakes)[0] ?? wrong?.validationMessage
  if (!why) return change
  wrong?.focus()
  toast(why, 'err')
  return null
}
