/** The plan for the seven days before a competition: salt, macros, water and an exact menu for each day. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { changedFields } from '../../../../domain/draft.ts'
import { onFirstUse } from '../../../../domain/on-first-use.ts'
import { dangerIn, type PeakDay } from '../../../../domain/peak-week.ts'
import { sb } from '../../../backend.ts'
import { editing } from '../../../rows/editing.ts'
import { storeRow } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { changed, update } from '../../../ui/draw.ts'
import { bindInput, numberField, textArea } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { readNumber } from '../../../ui/numbers.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { tabs } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { type Card, watchEditor } from '../../card.ts'
import { accepted, mayChange, requireChange } from '../../edit-rights.ts'
import { formOf } from '../../profile-form.ts'
import { panel } from '../../state.ts'
import { dateOf, isStageDay, labelled, openWeek, type PeakWeekDates, type PeakWeekDay } from './days.ts'

/**
 * A trainee has one plan or none, hence `maybeOne`.
 */
const plans = reading((card: Card) =>
  sb.from('peak_week_plans').select('days,updated_at').eq('client_email', card.email).maybeOne(),
)

/**
 * Without a stored plan, `openWeek` gets undefined and returns seven empty days, so a first plan
 * is typed into the same kind of draft as a later one.
 */
const planForm = editing(plans, (stored, card) => openWeek(stored?.days, datesOf(card)))
watchEditor(planForm.isTyped)

/** The index of the shown day, 0 to 6. */
const weekOf = recordOf((_card: Card) => ({ active: 0 }))

/** Shown while the goal in the profile form is a peak week, even if that isn't saved yet. */
export const peakWeekSection: Section<Card> = {
  id: 'peak-week',
  // Reads the typed goal and not the stored one, so the card comes and goes as the coach changes
  // the goal.
  view: (card) => (formOf(card).typed.goal === 'peak_week' ? peakWeekCard(card) : null),
  load: plans.load,
}

/**
 * Takes the dates from the profile form, saved or not. `||` also turns an emptied date field,
 * which is an empty string, into null, the form in which a missing date is compared and stored.
 */
function datesOf(card: Card): PeakWeekDates {
  const { peak_week_start, stage_date } = formOf(card).typed
  return { start: peak_week_start || null, stage: stage_date || null }
}

/**
 * Until there is a draft, the save button is left out, because `savePeakWeekPlan` relies on one.
 */
function peakWeekCard(card: Card): TemplateResult {
  const draft = planForm.draft(card)
  const { start, stage } = datesOf(card)
  return fold({
    id: 'peak-week',
    icon: '🏆',
    title: html`פייק וויק <span class="only-desk">— 7 ימים</span>`,
    summary: stage
      ? `${stage < currentDay() ? 'הבמה הייתה' : 'עולים לבמה'} ב-${date(stage)}`
      : start && date(start),
    editor: true,
    startsOpen: card.trainee.goal !== 'peak_week', // the goal was just chosen, and the plan comes next
    tools:
      draft && mayChange(card.email)
        ? html`
          <button class=${`button ${planForm.isTyped(card) ? 'main' : ''}`} @click=${press(() => savePeakWeekPlan(card))}>
            💾 שמור תוכנית
          </button>`
        : nothing,
    // The `!` depends on `plans.view` calling this only once the plan is loaded, when the draft
    // exists too.
    body: () => plans.view(card, 'הטעינה לא הושלמה — רענן את העמוד', () => week(card, draft!.typed), 4),
  })
}

const longDate = onFirstUse(() => new Intl.DateTimeFormat('he-IL', { dateStyle: 'full' }))

/**
 * Shows the tabs and the one chosen day. The choice is kept per card in `weekOf`, outside the
 * draft, so switching days doesn't count as typing.
 */
function week(card: Card, days: readonly PeakWeekDay[]): TemplateResult {
  const shown = weekOf(card)
  const { active } = shown
  const dates = datesOf(card)
  const today = currentDay()
  // The stage day is tested first: if it is also today, its tab gets the trophy and not the arrow.
  const mark = (index: number) => {
    const name = html`<span class="only-desk">יום </span>${index + 1}`
    if (isStageDay(index, dates)) return html`<span class="tone warn">${name} 🏆</span>`
    return html`${name}${dateOf(index, dates) === today ? ' ←' : ''}`
  }
  // The heading adds `T12:00` to this date because a bare date is parsed as midnight UTC, which
  // west of Greenwich would print as the day before. Without a start date it falls back to the
  // day's number.
  const day = dateOf(active, dates)
  return html`
    ${tabs({
      label: 'יום',
      chosen: active,
      choices: days.map((_, index) => [index, mark(index)] as const),
      choose: (index) => update(shown, { active: index }),
    })}
    <h3>
      יום ${active + 1}${isStageDay(active, dates) ? ' 🏆 — יום הבמה!' : ''}
      · ${day ? longDate().format(new Date(`${day}T12:00`)) : `יום ${active + 1}`}
    </h3>
    ${dayView(days[active]!, !mayChange(card.email), (change) => type(card, active, change))}`
}

/** Changes the day in place. Only the first change renders the page, to highlight the save button. */
function type(card: Card, index: number, change: Partial<PeakWeekDay>): void {
  // Has to be read before the assignment below, which is what makes the draft count as typed.
  const wasTyped = planForm.isTyped(card)
  // The day object is kept and only its fields change, so inputs bound to it go on writing to the
  // same day even though later keystrokes render nothing.
  Object.assign(planForm.draft(card)!.typed[index]!, change)
  if (!wasTyped) changed()
}

function dayView(
  day: PeakWeekDay,
  disabled: boolean,
  typed: (change: Partial<PeakWeekDay>) => void,
): TemplateResult {
  // Builds a number field over an amount that the draft holds as a string: `readNumber` converts
  // it for display, and `input` converts it back.
  const amount = (label: string, key: keyof PeakDay, placeholder: string) => {
    // Water is the only amount without digit grouping. The same flag goes to the field and to
    // `readNumber`, so both treat the text alike.
    const grouped = key !== 'water_l'
    return numberField({
      label,
      placeholder,
      disabled,
      grouped,
      value: readNumber(day[key], grouped),
      // An emptied field gives null and is kept as an empty string, while a typed 0 becomes "0".
      // With `||` in place of `??` the two would be the same.
      input: (value) => typed({ [key]: String(value ?? '') }),
    })
  }
  return html`
    <div class="grid" style="--min: 6.25rem">
      ${amount('מלח (mg)', 'sodium_mg', '3000')}
      ${amount('חלבון (g)', 'protein_g', '220')}
      ${amount('פחמימה (g)', 'carbs_g', '300')}
      ${amount('שומן (g)', 'fat_g', '50')}
      ${amount('מים (ליטר)', 'water_l', '4.0')}
    </div>
    ${textArea({
      label: 'תפריט יומי מדויק',
      rows: 8,
      placeholder: '07:00 — 6 חלבונים, 80 ג׳ שיבולת שועל\n11:00 — 200 ג׳ חזה עוף, 150 ג׳ אורז\n15:00 — ...',
      disabled,
      ...bindInput(day, 'menu', typed),
    })}`
}

/** Sends the dates only if they were changed here: the database copies those of a saved profile. */
async function savePeakWeekPlan(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  const { typed } = planForm.draft(card)!
  // Finds the first day with a dangerous amount, or -1 if there is none. One such day stops the
  // whole save.
  const active = typed.findIndex(dangerIn)
  if (active >= 0) {
    // Opens that day before the message appears, so the coach sees the amounts it is about. Index
    // 2 is announced as day 3.
    update(weekOf(card), { active })
    return toast(`יום ${active + 1}: ${dangerIn(typed[active]!)}`, 'err')
  }
  const answer = await planForm.save(card, (_changes, follows, days) => {
    // The dates are read when the save runs, so the labels and date columns sent match the profile
    // form at that moment, not when the plan was loaded.
    const dates = datesOf(card)
    const columns = { peak_week_start: dates.start, stage_date: dates.stage }
    const week = {
      coach_email: panel.coachEmail,
      days: labelled(days, dates),
      ...changedFields(card.trainee, columns),
    }
    return storeRow('peak_week_plans', { client_email: card.email }, week, { follows, ifNew: columns })
  })
  if (accepted(answer, 'שגיאה בשמירת פייק וויק')) toast('✓ תוכנית פייק וויק נשמרה')
}
