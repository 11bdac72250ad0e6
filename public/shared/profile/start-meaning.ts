/** Says beside a typed start what it means and what will be asked for then, and lets the user choose another meaning. */
import { html, nothing } from 'lit-html'
import { shortDay } from '../../ui/dates.ts'
import { partFailed } from '../../ui/loading.ts'
import { inShekels } from '../../ui/numbers.ts'
import { choice } from '../../ui/tabs.ts'
import { difference, owedWith, scheduled } from './asked-for.ts'
import type { ProfileForm } from './form.ts'
import { chooseMeaning, meaningIn, meaningsFor, ownValues, valuesAs } from './period.ts'

/** Returns what is owed now, what will be after a save, and with each meaning of the typed start. */
function sumsFor(form: ProfileForm) {
  const { stored, typed } = form
  const { coaching_start, coaching_end } = { ...stored, coaching_start: ownValues(form).coaching_start }
  const meanings = meaningsFor(form).map((periods) => [`${periods}`, valuesAs(form, periods)])
  return owedWith(form, {
    now: stored,
    saved: typed,
    // A renewal ends the present period: its months to come are asked for no longer.
    ended: { coaching_end: [coaching_start, coaching_end].sort()[0]! },
    ...Object.fromEntries(meanings),
  })
}

export function startMeaning(form: ProfileForm): unknown {
  const meanings = meaningsFor(form)
  if (!meanings.length) return nothing
  const { stored, typed } = form
  const { owed, retry } = sumsFor(form)
  const words = (periods: number) => {
    if (periods < stored.periods) return `ביטול החידוש מ-${shortDay(stored.coaching_start)} · בלי הגבייה שלו`
    const isRenewal = periods > stored.periods
    const sum = owed && more(owed[isRenewal ? 'ended' : 'now']!, owed[periods]!, isRenewal)
    return `${isRenewal ? 'חידוש' : 'תיקון התאריך'}${sum ? ` · ${sum}` : ''}`
  }
  // Its months to come make up the difference between the renewal's sum and the one beside the save button.
  const dropped = owed ? Math.round(Math.max(0, owed.now!) - Math.max(0, owed.ended!)) : 0
  return html`
    <div class="start-meaning" @click=${firstClicks}>
      ${choice({
        label: 'תאריך ההתחלה החדש הוא',
        chosen: meaningIn(form).by && typed.periods,
        choices: meanings.map((periods) => [periods, words(periods)]),
        choose: (periods) => chooseMeaning(form, periods),
      })}
      ${
        typed.periods > stored.periods
          ? html`<p class="ended quiet">${dropped > 0 ? `${inShekels(dropped)} מהתקופה הנוכחית כבר לא ייגבו` : nothing}</p>`
          : nothing
      }
      ${retry ? partFailed(retry, ['הסכומים לגבייה']) : nothing}
    </div>`
}

/** Ignores the second click of a double click: the answers have only just moved under the finger. */
const firstClicks = {
  capture: true,
  handleEvent(event: MouseEvent) {
    if (event.detail > 1) event.stopPropagation()
  },
}

/** Says how much more will be asked for. */
function more(before: number, after: number, isRenewal: boolean): string {
  const sum = Math.round(Math.max(0, after) - Math.max(0, before))
  if (sum > 0) return `עוד ${inShekels(sum)} לגבייה`
  if (sum < 0) return `${inShekels(-sum)} פחות לגבייה`
  return isRenewal && after - before >= 1 ? 'כבר שולם' : 'אין גבייה נוספת'
}

/** The line beside the save button. */
export function unsavedNote(form: ProfileForm): string {
  const change = form.changes()
  const isAsked =
    scheduled.some((column) => column in change) && !('coach_email' in change) && meaningIn(form).by !== null
  const { owed } = isAsked ? sumsFor(form) : {}
  return (owed && difference(owed.now!, owed.saved!)) || 'יש שינויים שלא נשמרו'
}
