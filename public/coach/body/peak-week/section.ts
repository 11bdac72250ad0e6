/** The plan for the seven days before a competition: salt, macros, water and an exact menu for each day. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { type Draft, draftOf, follow, isTyped } from '../../../../domain/draft.ts'
import { onFirstUse } from '../../../../domain/on-first-use.ts'
import { sb } from '../../../backend.ts'
import { storeRow } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { numberField, textArea } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { readNumber } from '../../../ui/numbers.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { tabs } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { mayChange, requireChange, succeeded } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { formOf } from '../../trainee/profile/form.ts'
import { dateOf, isStageDay, labelled, openWeek, type PeakWeekDates, type PeakWeekDay } from './days.ts'
import './peak-week.css'

const plans = reading((card: Card) =>
  sb.from('peak_week_plans').select('days,updated_at').eq('client_email', card.email).maybeOne(),
)

type Stored = ReturnType<typeof plans.of>

interface PeakWeek {
  /** Null until the stored days have loaded, so that a save can't overwrite them unseen. */
  draft: Draft<PeakWeekDay[]> | null
  /** The stored plan that the draft was last updated from. */
  followed?: Stored
  /** The index of the shown day, 0 to 6. */
  active: number
}

const weekOf = recordOf((_card: Card): PeakWeek => ({ draft: null, active: 0 }))

const isUnsaved = ({ draft }: PeakWeek): boolean => !!draft && isTyped(draft)
watchUnsaved({ isUnsaved: () => cardIsOpen() && isUnsaved(weekOf(openCard())) })

/** Returns the days, updated from the stored ones. What the coach has typed is kept. */
function draftOn(card: Card, stored: Stored): Draft<PeakWeekDay[]> | null {
  const shown = weekOf(card)
  if (stored === undefined || stored === shown.followed) return shown.draft
  const days = openWeek(stored?.days, datesOf(card))
  if (shown.draft) follow(shown.draft, days)
  else shown.draft = draftOf(days)
  shown.followed = stored
  return shown.draft
}

/** Shown while the goal in the profile form is a peak week, even if that isn't saved yet. */
export const peakWeekSection: Section<Card> = {
  id: 'peak-week',
  view: (card) => (formOf(card).typed.goal === 'peak_week' ? peakWeekCard(card) : null),
  load: plans.load,
}

function datesOf(card: Card): PeakWeekDates {
  const { peak_week_start, stage_date } = formOf(card).typed
  return { start: peak_week_start || null, stage: stage_date || null }
}

function peakWeekCard(card: Card): TemplateResult {
  const draft = draftOn(card, plans.of(card))
  const { start, stage } = datesOf(card)
  return fold({
    id: 'peak-week',
    icon: '🏆',
    title: 'פייק וויק — 7 ימים',
    summary: stage ? `עולים לבמה ב-${date(stage)}` : start && date(start),
    editor: true,
    startsOpen: card.trainee.goal !== 'peak_week', // the goal was just chosen, and the plan comes next
    tools:
      draft && mayChange(card.email)
        ? html`
          <button class=${`button ${isTyped(draft) ? 'main' : ''}`} @click=${press(() => savePeakWeekPlan(card))}>
            💾 שמור תוכנית
          </button>`
        : nothing,
    body: () => plans.view(card, 'הטעינה לא הושלמה — רענן את העמוד', () => week(card, draft!), 4),
  })
}

const longDate = onFirstUse(() => new Intl.DateTimeFormat('he-IL', { dateStyle: 'full' }))

function week(card: Card, draft: Draft<PeakWeekDay[]>): TemplateResult {
  const days = draft.typed
  const shown = weekOf(card)
  const { active } = shown
  const dates = datesOf(card)
  const today = currentDay()
  const mark = (index: number) => {
    if (isStageDay(index, dates)) return html`<span class="tone warn">יום ${index + 1} 🏆</span>`
    return `יום ${index + 1}${dateOf(index, dates) === today ? ' ←' : ''}`
  }
  const day = dateOf(active, dates)
  return html`
    ${tabs({
      label: 'יום',
      chosen: active,
      choices: days.map((_, index) => [index, mark(index)] as const),
      choose: (index) => {
        shown.active = index
        changed()
      },
    })}
    <h3>
      יום ${active + 1}${isStageDay(active, dates) ? ' 🏆 — יום הבמה!' : ''}
      · ${day ? longDate().format(new Date(`${day}T12:00`)) : `יום ${active + 1}`}
    </h3>
    ${dayView(days[active]!, !mayChange(card.email), (change) => type(draft, active, change))}`
}

/** Changes the day in place. Only the first change renders the page, to highlight the save button. */
function type(draft: Draft<PeakWeekDay[]>, index: number, change: Partial<PeakWeekDay>): void {
  const wasTyped = isTyped(draft)
  Object.assign(draft.typed[index]!, change)
  if (!wasTyped) changed()
}

function dayView(
  day: PeakWeekDay,
  disabled: boolean,
  typed: (change: Partial<PeakWeekDay>) => void,
): TemplateResult {
  const amount = (
    label: string,
    key: 'sodium_mg' | 'protein_g' | 'carbs_g' | 'fat_g' | 'water_l',
    placeholder: string,
  ) =>
    numberField({
      label,
      placeholder,
      disabled,
      value: readNumber(day[key]),
      input: (value) => typed({ [key]: String(value ?? '') }),
    })
  return html`
    <div class="grid">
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
      value: day.menu,
      input: (menu) => typed({ menu }),
    })}`
}

async function savePeakWeekPlan(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  // Reload first: another device may have changed days that are untouched here.
  await plans.load(card)
  const trouble = plans.lastFailure(card)
  if (trouble) return toast(`שגיאה בשמירת פייק וויק: ${trouble.message}`, 'err')
  const follows = plans.of(card)
  const draft = draftOn(card, follows)!
  const sent = structuredClone(draft.typed)
  const dates = datesOf(card)
  const week = {
    coach_email: panel.coachEmail,
    peak_week_start: dates.start,
    stage_date: dates.stage,
    days: labelled(sent, dates),
    updated_at: new Date().toISOString(),
  }
  const answer = await storeRow('peak_week_plans', { client_email: card.email }, week, { follows, ifNew: {} })
  if (!succeeded(answer, 'שגיאה בשמירת פייק וויק')) return
  draft.opened = sent // what was typed since is still unsaved
  plans.change(card, () => answer.data[0]!)
  toast('✓ תוכנית פייק וויק נשמרה')
}
