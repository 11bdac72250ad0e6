/** The panel's home: how the business stands, and who needs attention. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { draw, slot } from '../../ui/draw.ts'
import { money } from '../../ui/numbers.ts'
import { selectClient } from '../card/select-client.ts'
import { lobbyIsShown } from '../chrome/main-area.ts'
import { panel, traineeOf } from '../state.ts'
import { noList, toggleMobileSidebar } from '../trainees/sidebar.ts'
import { type Attention, needAttention } from './attention.ts'
import { lobbyCards } from './cards.ts'
import './lobby.css'

/** This month's income in shekels; null until it was read. */
let revenue: number | null = null

/**
 * Draws the lobby and reads what only the lobby shows; completes when the income is there. Behind an open
 * card nothing is read: on the way back, the list is loaded again.
 */
export async function renderLobby(): Promise<void> {
  drawLobby()
  if (!lobbyIsShown()) return
  for (const card of lobbyCards) void card.render()
  revenue = (await monthRevenue()) ?? revenue
  drawLobby()
}

/** Draws the lobby from what the panel knows. */
export const drawLobby = (): void => void draw('lobby', view())

async function monthRevenue(): Promise<number | null> {
  const now = new Date()
  const { data } = await sb
    .from('coach_sales')
    .select('plan_price')
    .eq('coach_email', panel.coachEmail)
    .in('status', ['paid', 'manual'])
    .gte('created_at', new Date(now.getFullYear(), now.getMonth(), 1).toISOString())
  return data && sum(data.map(({ plan_price }) => plan_price ?? 0))
}

function view(): TemplateResult {
  const statuses = [...panel.clientPackageMap.values()].map(({ status }) => status)
  const isKnown = panel.moneyIsKnown || (!panel.clients.length && !panel.clientsLoadError)
  const known = (value: unknown) => (isKnown ? value : '—')
  const count = (status: string) => known(statuses.filter((other) => other === status).length)
  const debts = [...panel.clientDebtMap.values()].filter((balance) => balance > 0)
  return html`
    <div class="figures">
      ${tile('פעילים', count('active'), 'good')}
      ${tile('מסיימים בקרוב', count('expiring'), 'warn')}
      ${tile('פג תוקף', count('expired'), 'bad')}
      ${tile('ממתינים לתשלום', count('pending'), 'accent')}
    </div>
    <section class="month">
      <h2>💰 מצב כספי כללי</h2>
      <div class="figures">
        <div class="tile"><b class="num huge">${revenue === null ? '—' : money(revenue)}</b><span>הכנסה החודש</span></div>
        ${tile('חוב פתוח כולל', known(money(sum(debts))))}
        ${tile('מתאמנים עם חוב', known(debts.length))}
      </div>
    </section>
    ${lobbyCards.map(({ place }) => slot(place, true))}
    ${attention(needAttention())}
    ${panel.clients.length ? hint() : html`<div class="only-phone">${noList()}</div>`}`
}

const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0)

const tile = (label: string, value: unknown, tone = '') => html`
  <div class=${`tile ${tone}`}><b class="num">${value}</b><span>${label}</span></div>`

/** On a phone the list is not in sight: the words open it. */
const hint = () => html`
  <p class="way-in quiet only-desk">← בחר מתאמן מהרשימה לעריכה</p>
  <button class="way-in button bare only-phone" @click=${toggleMobileSidebar}>← בחר מתאמן מהרשימה לעריכה</button>`

const attention = (entries: Attention[]) =>
  entries.length
    ? html`
  <section class="card" aria-label="דורשים תשומת לב">
    <h2>⚠️ דורשים תשומת לב</h2>
    <ul class="list">${entries.map(
      ({ email, tone, line }) => html`
      <li><button class="item" @click=${() => selectClient(email)}>
        <span class=${`dot ${tone}`}></span>
        <b class="grow clip">${traineeOf(email)?.name || email}</b>
        <span class="quiet">${line}</span>
      </button></li>`,
    )}</ul>
  </section>`
    : nothing
