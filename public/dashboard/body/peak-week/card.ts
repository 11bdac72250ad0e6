/** The week before a competition: today's exact amounts, and how far the stage is. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { daysBetween } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { weekdayDate } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import type { Place } from '../../place.ts'
import { app, asHim, type Today } from '../../state.ts'
import './peak-week.css'

/** Amounts as his coach typed them. */
interface PeakDay {
  sodium_mg?: string
  protein_g?: string
  carbs_g?: string
  fat_g?: string
  water_l?: string
  menu?: string
}

interface PeakWeek {
  start: string | null
  stage: string | null
  days: readonly (PeakDay | null)[]
}

const weekOf = recordOf((_today: Today): { plan: PeakWeek | null } => ({ plan: null }))

export const peakWeekCard: Place = { id: 'peak-week-client-card', view }

/** Without a plan, and while it can't be read, there is no card. */
export async function loadPeakWeekClient(today: Today): Promise<void> {
  if (app.clientData?.goal !== 'peak_week') return
  const { data, error } = await asHim((email) =>
    sb.from('peak_week_plans').select('peak_week_start,stage_date,days').eq('client_email', email).maybeOne(),
  )
  if (error) return void whenLineIsBack(() => loadPeakWeekClient(today))
  const days = Array.isArray(data?.days) ? data.days : []
  weekOf(today).plan = data && { start: data.peak_week_start, stage: data.stage_date, days }
  changed()
}

function view(today: Today): TemplateResult | null {
  const { plan } = weekOf(today)
  if (app.clientData?.goal !== 'peak_week' || !plan?.start) return null
  const index = daysBetween(plan.start, today.date)
  const day = index >= 0 && index < 7 ? plan.days[index] : null
  if (!day) return null
  return html`
    <section id="peak-week-client-card" class="card">
      <header class="head">
        <h2>🏆 פייק וויק</h2>
        <b class="chip gold">יום ${index + 1} מתוך 7</b>
      </header>
      ${untilStage(plan.stage, today)}
      <div class="amounts">
        ${amount('מלח', day.sodium_mg, ' מ"ג')}
        ${amount('חלבון', day.protein_g, 'g')}
        ${amount('פחמימה', day.carbs_g, 'g')}
        ${amount('שומן', day.fat_g, 'g')}
        ${amount('מים', day.water_l, 'L')}
      </div>
      ${day.menu?.trim() ? html`<div class="written"><h3>📋 תפריט היום</h3><p class="lines">${day.menu.trim()}</p></div>` : nothing}
    </section>`
}

function untilStage(stage: string | null, { date }: Today): unknown {
  const days = stage ? daysBetween(date, stage) : -1
  if (days < 0) return nothing
  if (days === 0) return html`<p class="tone gold"><b>🏆 היום יום הבמה! בהצלחה!</b></p>`
  return html`<p class="quiet">${days} ימים עד הבמה · ${weekdayDate(stage!)}</p>`
}

/** As it was typed: "4.0" litres stay so. */
const amount = (label: string, value: string | undefined, unit: string): TemplateResult => html`
  <div>
    ${value && Number(value) !== 0 ? html`<b class="num" dir="auto">${value}<small>${unit}</small></b>` : html`<b class="num">—</b>`}
    <span>${label}</span>
  </div>`
