/** Summaries of a profile form's closed sections: their values, including unsaved ones, or an error in one of them. */
import { html } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import { weekdays } from '../../ui/dates.ts'
import type { ProfileForm } from './form.ts'
import type { Profile } from './values.ts'

export function macrosGist(form: ProfileForm): unknown {
  const { target_calories, target_protein, target_carbs, target_fat } = form.typed
  const macros = [target_protein, target_carbs, target_fat].map((grams) => grams || '—').join(' / ')
  return (
    mistakeIn(form, ['target_calories', 'target_protein', 'target_carbs', 'target_fat']) ??
    (target_calories
      ? html`<b class="num">${number(target_calories)}</b> קל׳ <span class="only-desk"> · <bdi dir="ltr">${macros}</bdi></span>`
      : '—')
  )
}

export function bodyGist(form: ProfileForm): unknown {
  const { target_water, current_weight } = form.typed
  const body = [target_water && `${target_water} ליטר`, current_weight && `${number(current_weight)} ק"ג`]
  return mistakeIn(form, ['target_water', 'current_weight']) ?? (body.filter(Boolean).join(' · ') || '—')
}

export const checkinGist = (day: number | null): unknown =>
  day === null ? html`בלי תזכורת<span class="only-desk"> אוטומטית</span>` : `כל יום ${weekdays[day]}`

/** Shows an error in the summary, because it prevents saving and its field is hidden while the section is closed. */
function mistakeIn({ mistakes }: ProfileForm, fields: readonly (keyof Profile)[]): unknown {
  const found = fields.map((field) => mistakes[field]).find(Boolean)
  return found && html`<b class="tone bad">${found}</b>`
}
