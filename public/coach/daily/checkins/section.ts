/** The trainee's weekly check-ins: how he rated his last weeks, and what he wrote. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { fold } from '../../../ui/fold.ts'
import { loadFailed, skeleton } from '../../../ui/loading.ts'
import { bar } from '../../../ui/progress.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import './checkins.css'

const COLUMNS = 'week_date,submitted_at,energy_level,sleep_quality,motivation,adherence,notes'
const NEWEST = 8

type Checkin = Pick<
  Tables['checkins']['row'],
  'week_date' | 'submitted_at' | 'energy_level' | 'sleep_quality' | 'motivation' | 'adherence' | 'notes'
>

const RATINGS = [
  ['energy_level', '⚡ אנרגיה', 'accent'],
  ['sleep_quality', '😴 שינה', 'cold'],
  ['motivation', '🔥 מוטיבציה', 'good'],
  ['adherence', '✅ עמידה בתכנית', 'warn'],
] as const

const checkinsOf = recordOf((_card: Card): { entries: Checkin[] | 'loading' | 'failed' } => ({
  entries: 'loading',
}))

export const checkinsSection: Section<Card> = {
  id: 'checkins',
  jump: "📋 צ'ק-אין",
  view(card) {
    const { entries } = checkinsOf(card)
    return fold({
      id: 'checkins',
      icon: '📋',
      title: "צ'ק-אינים שבועיים",
      summary:
        entries === 'failed'
          ? 'לא נטען'
          : Array.isArray(entries) && entries[0]
            ? `שבוע ${date(entries[0].week_date)}`
            : nothing,
      body: () => list(card, entries),
    })
  },
  load: loadCheckinsForClient,
}

async function loadCheckinsForClient(card: Card): Promise<void> {
  const his = sb.from('checkins').select(COLUMNS).eq('client_email', card.email)
  const { data } = await his.order('week_date', 'desc').limit(NEWEST)
  checkinsOf(card).entries = data ?? 'failed'
  changed()
}

function list(card: Card, entries: Checkin[] | 'loading' | 'failed'): TemplateResult {
  if (entries === 'loading') return skeleton()
  if (entries === 'failed') return loadFailed(() => loadCheckinsForClient(card), "הצ'ק-אינים לא נטענו")
  if (!entries.length) return html`<p class="quiet">לא נשלחו צ'ק-אינים עדיין</p>`
  return html`<ul class="list">${entries.map(checkinView)}</ul>`
}

const checkinView = (checkin: Checkin): TemplateResult => html`
  <li class="stack">
    <header class="row">
      <b class="grow">שבוע ${date(checkin.week_date)}</b>
      <small class="quiet">${date(checkin.submitted_at)}</small>
    </header>
    <div class="ratings">
      ${RATINGS.map(([name, label, tone]) => {
        const value = checkin[name] ?? 0
        return html`
          <div>
            <b class="num"><bdi dir="ltr">${checkin[name] ?? '—'}/10</bdi></b>
            ${bar({ label, value, max: 10, tone })}
            <small class="quiet">${label}</small>
          </div>`
      })}
    </div>
    ${checkin.notes ? html`<p class="lines" dir="auto">${checkin.notes}</p>` : nothing}
  </li>`
