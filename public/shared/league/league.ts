/** The monthly ranking of a coach's trainees, for the coach and for the trainees. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { LeagueRow, LeagueSummary, Medal } from '../../../domain/league.ts'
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
  <div class="league">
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
      ? html`<ol tabindex="0" aria-label="הדירוג">${rows.map((row, rank) => rowView(row, rank, row.email === me, isTrainee))}</ol>`
      : empty({ text: isTrainee ? 'אין עדיין נתונים החודש — צאו להתאמן! 💪' : 'אין עדיין נתונים החודש' })
  }`

const MEDAL_ICON: Record<Medal, string> = { gold: '🥇', silver: '🥈', bronze: '🥉' }
const MEDALS = Object.values(MEDAL_ICON)

const rowView = (row: LeagueRow, rank: number, isOwn: boolean, isTrainee: boolean) => html`
  <li class=${isOwn ? 'own' : ''}>
    <span class="rank">${MEDALS[rank] ?? rank + 1}</span>
    <div class="member">
      <p class="name">
        <b class="clip" dir="auto">${row.name}</b>
        ${row.medal ? html`<span>${MEDAL_ICON[row.medal]}</span>` : nothing}
        ${isOwn && isTrainee ? html`<small class="tone accent">(אני)</small>` : nothing}
      </p>
      ${row.titles.length ? html`<p class="chips">${row.titles.map((title) => html`<span class="chip gold">${title}</span>`)}</p>` : nothing}
      ${counts(row)}
    </div>
    <span class="points"><b class="num">${row.points}</b><small> נק׳</small></span>
  </li>`

function counts(row: LeagueRow): TemplateResult | typeof nothing {
  const { workouts, nutriDays, checkins, prs, streak, steps } = row
  const counts = [
    workouts > 0 && `🏋️ ${workouts}`,
    nutriDays > 0 && `🥗 ${nutriDays}`,
    checkins > 0 && `📋 ${checkins}`,
    prs > 0 && `🏆 ${prs}`,
    streak >= 2 && `🔥 רצף ${streak}`,
    steps >= 1000 && `🚶 ${(steps / 1000).toFixed(1)}K צעדים`,
  ].filter(Boolean)
  if (!counts.length) return nothing
  return html`<small class="counts">${counts.map((count, i) => html`${i ? ' · ' : nothing}<span>${count}</span>`)}</small>`
}
