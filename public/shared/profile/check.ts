/** Checks a profile form before it is saved. */
import { sb } from '../../backend.ts'
import { redraw } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { showOpened } from '../../ui/under-thumb.ts'
import { scheduled } from './asked-for.ts'
import type { ProfileForm } from './form.ts'
import { meaningIn, tellUnseenMeaning } from './period.ts'
import { mayStoreTarget } from './target-question.ts'
import { mistakes, type Profile } from './values.ts'

/**
 * Returns the columns to save. If one is invalid, shows the error, focuses its field and returns null. Also returns null
 * if the user closes a question about them, or hasn't seen what a typed start means. `load` loads the trainee's row: the end
 * of the period follows the start, which another device may have changed.
 */
export async function checkedChanges(
  form: ProfileForm,
  element: HTMLFormElement,
  load: () => Promise<unknown>,
): Promise<Partial<Profile> | null> {
  const { shownIn } = meaningIn(form) // first: the page is rendered below
  const typed = form.changes()
  // Under a new address, an earlier press may have moved the row already.
  if (scheduled.some((column) => column in typed) && !typed.email) await load()
  const change = form.changes()
  form.mistakes = mistakes(change)
  redraw()
  const wrong = element.querySelector<HTMLInputElement>('[aria-invalid="true"], input:invalid')
  const why = Object.values(form.mistakes)[0] ?? wrong?.validationMessage
  if (why) {
    wrong?.focus()
    toast(why, 'err')
    return null
  }
  if (tellUnseenMeaning(form, shownIn)) {
    void showOpened(() => element.querySelector('.start-meaning'))
    return null
  }
  const last = form.stored.target_calories
  return (await mayStoreTarget({ calories: change.target_calories, last })) ? form.changes() : null
}

/**
 * Looks up a trainee's new address. Returns 'taken' if it is another trainee's. Returns this trainee's row if an earlier
 * press has changed the address, but its answer got lost.
 */
export async function rowAt(to: string, from: string): Promise<Profile | 'taken' | undefined> {
  const { data } = await sb.from('clients').select().in('email', [from, to])
  return data?.length === 2 ? 'taken' : data?.find(({ email }) => email === to)
}
