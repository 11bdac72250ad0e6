/** The monthly ranking of a coach's trainees, for the coach and for the trainees. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { LeagueRow, LeagueSummary, Medal } from '../../../domain/league.ts'
import { number } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { monthYear } from '../../ui/dates.ts'
import { empty } from '../../ui/loading.ts'
import { openSheet } from '../../ui/sheet.ts'
import './league.css'

/** Maximum age, in ms, at which a ranking is shown without reading it again. */
const FRESH = 5 * 60_000

/** The ranking that was read last. It stays visible until a newer one arrives. */
const league = { readAt: 0 }
const summaries = reading((_league: typeof league) => sb.call<LeagueSummary>('leaderboard'))

/** `isTrainee`: labels the trainee's own row, and an empty ranking invites the trainee to work out. */
export function openLeague({ isTrainee = false } = {}): void {
  openSheet({ title: '🏆 ליגת הקבוצה' }, () => view(isTrainee))
  if (Date.now() - league.readAt >= FRESH) void read()
}

async function read(): Promise<void> {
  if (await summaries.load(league)) league.readAt = Date.now()
}

const view = (isTrainee: boolean): TemplateResult => html`
  <div class="stack league">
    ${summaries.view(league, 'שגיאה בטעינת הליגה — נסה שוב', (summary) => board(summary, isTrainee), 6)}
  </div>
  <footer class="league-rules">
    <p>אימון 10 · יום תזונה 5 · צ׳ק-אין 15 · שיא 20 · יום רצף 5 · 1,000 צעדים = 1 נק׳</p>
    <p>🥉 <bdi dir="ltr">100+</bdi> 🥈 <bdi dir="ltr">250+</bdi> 🥇 <bdi dir="ltr">500+</bdi> · מתאפס כל חודש</p>
  </footer>`

const board = ({ month, rows, me }: LeagueSummary, isTrainee: boolean) => html`
  <p class="quiet">${monthYear(`${month}-01`)}</p>
  ${
    rows.length
      ? html`<ol class="surface" tabindex="0" aria-label="הדירוג">${rows.map((row, rank) => rowView(row, rank, row.email === me, isTrainee))}</ol>`
      : empty({ text: isTrainee ? 'אין עדיין נתונים החודש — צאו להתאמן! 💪' : 'אין עדיין נתונים החודש' })
  }`

const MEDAL_ICON: Record<Medal, string> = { gold: '🥇', silver: '🥈', bronze: '🥉' }
const MEDALS = Object.values(MEDAL_ICON)

const rowView = (row: LeagueRow, rank: number, isOwn: boolean, isTrainee: boolean) => html`
  <li class=${isOwn ? 'own' : ''}>
    <p class="name">
      <span class="rank">${MEDALS[rank] ?? rank + 1}</span>
      <b class="clip" dir="auto">${row.name}</b>
      ${row.medal ? html`<span>${MEDAL_ICON[row.medal]}</span>` : nothing}
      ${isOwn && isTrainee ? html`<small class="tone accent">(אני)</small>` : nothing}
      <span class="points"><b class="num">${number(row.points)}</b><small> נק׳</small></span>
    </p>
    ${titles(row)}
    ${counts(row)}
  </li>`

/** Shows the titles that fit on one line. If there are more, a press on the line shows them too. */
function titles({ titles }: LeagueRow): unknown {
  const fitting = [22, 30].filter((width) => matchMedia(`(min-width: ${width}em)`).matches).length + 1
  const chips = titles.map((title) => html`<span class="chip gold">${title}</span>`)
  const more = chips.splice(fitting)
  if (!more.length) return html`<p class="titles">${chips}</p>`
  return html`
    <details>
      <summary class="titles">${chips}<span class="chip gold more" dir="ltr">+${more.length}</span></summary>
      <p class="titles">${more}</p>
    </details>`
}

/** Each count has its own column, so that members can be compared. */
const counts = ({ workouts, nutriDays, checkins, prs, streak, steps }: LeagueRow): TemplateResult => html`
  <small class="counts">
    <span>${workouts > 0 ? `🏋️ ${workouts}` : nothing}</span>
    <span>${nutriDays > 0 ? `🥗 ${nutriDays}` : nothing}</span>
    <span>${checkins > 0 ? `📋 ${checkins}` : nothing}</span>
    <span>${prs > 0 ? `🏆 ${prs}` : nothing}</span>
    <span>${streak >= 2 ? `🔥 רצף ${streak}` : nothing}</span>
    <span>${steps >= 1000 ? `🚶 ${(steps / 1000).toFixed(1)}K צעדים` : nothing}</span>
  </small>`
