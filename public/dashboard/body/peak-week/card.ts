/** Shows today's exact amounts in the week before a competition, and the days until the stage. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { daysBetween } from '../../../../domain/calendar.ts'
import type { PeakDay } from '../../../../domain/peak-week.ts'
import { weekdayDate } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import { where } from '../../go.ts'
import type { AppSection } from '../../parts.ts'
import { app, type Today } from '../../state.ts'
import './peak-week.css'
import { isPeaking, peakDayOn, peakWeek } from './plan.ts'

export const peakWeekCard: AppSection = { id: 'peak-week-client-card', view }

/**
 * Renders one line, so that the tab's own subject stays on the first screen. Only the nutrition tab always shows what to
 * eat today, because the usual menu doesn't apply. Returns null when there is no plan for today.
 */
function view(today: Today): TemplateResult | null {
  if (!isPeaking()) return null
  peakWeek.begin(app) // the coach may have set this goal since the app opened
  if (peakWeek.failure(app))
    return html`<section id="peak-week-client-card" class="card">${peakWeek.view(app, 'הפייק וויק לא נטען', () => nothing)}</section>`
  const peak = peakDayOn(today.date)
  if (!peak) return null
  const { day, index, stage } = peak
  const plan = [amountsOf(day), writtenMenu(day)]
  const isAtFood = where.tab === 'nutrition'
  return html`
    <section id="peak-week-client-card" class="surface">
      ${fold({
        id: 'peak-week-day',
        icon: '🏆',
        title: html`<b>פייק וויק</b>`,
        level: 2,
        action: html`<b class="chip gold">יום ${index + 1} מתוך 7</b>`,
        body: () => [untilStage(stage, today), isAtFood ? nothing : plan],
      })}
      ${isAtFood ? plan : nothing}
    </section>`
}

function untilStage(stage: string | null, { date }: Today): unknown {
  const days = stage ? daysBetween(date, stage) : -1
  if (days < 0) return nothing
  if (days === 0) return html`<p class="tone gold"><b>🏆 היום יום הבמה! בהצלחה!</b></p>`
  return html`<p class="quiet">${days === 1 ? 'יום אחד' : `${days} ימים`} עד הבמה · ${weekdayDate(stage!)}</p>`
}

const amountsOf = (day: PeakDay): TemplateResult => html`
  <div class="amounts">
    ${amount('מלח', day.sodium_mg, ' מ"ג')}
    ${amount('חלבון', day.protein_g, 'g')}
    ${amount('פחמימה', day.carbs_g, 'g')}
    ${amount('שומן', day.fat_g, 'g')}
    ${amount('מים', day.water_l, 'L')}
  </div>`

const writtenMenu = ({ menu = '' }: PeakDay): unknown =>
  menu.trim()
    ? html`<div class="stack tight written"><h3>📋 תפריט היום</h3><p class="lines">${menu.trim()}</p></div>`
    : nothing

/** Renders an amount as it was typed: "4.0" litres stay "4.0". */
const amount = (label: string, value: string | undefined, unit: string): TemplateResult => html`
  <div>
    ${value && Number(value) !== 0 ? html`<b class="num" dir="auto">${value}<small>${unit}</small></b>` : html`<b class="num">—</b>`}
    <span>${label}</span>
  </div>`
