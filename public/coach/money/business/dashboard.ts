/** The business dashboard: its main figures, with this month's income first. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sumOf } from '../../../../domain/accounting.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { daysToEnd } from '../../../../domain/coaching-period.ts'
import { OPEN_MONTHS } from '../../../../domain/debts.ts'
import { number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { parts, reading } from '../../../rows/reading.ts'
import { wallet } from '../../../shared/credits/wallet.ts'
import { date, monthName } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { onIcon } from '../../../ui/icons.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { reportSum } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { accounts, largestFirst, totalOf } from '../../accounts.ts'
import { churn } from '../../churn-alerts.ts'
import { knowsTrainees, panel } from '../../state.ts'
import './business.css'
import { openDebts, openOwedPackages, openReceipts } from './rows.ts'
import { tile, tileContent } from './tile.ts'

/**
 * Keeps the year and month of the current day and sets the day to 01: 2025-03-14 becomes
 * 2025-03-01. The result also works as a lower bound when days are compared as text.
 */
const firstOfMonth = (): string => `${currentDay().slice(0, 7)}-01`

/** The data behind the figures. A part is null if it failed to load. Figures that don't need it are still shown. */
const sources = reading(async (_opening: object) => {
  const { part, gathered } = parts()
  // Both calls start together, so the wait is as long as the slower one, not the sum of the two.
  const [income, packages] = await Promise.all([
    sb.rpc('income_sums', { p_since: firstOfMonth() }),
    sb.rpc('owed_packages'),
  ])
  return gathered({ income: part('הקבלות', income), packages: part('החבילות', packages) })
})

/**
 * `opening` identifies this opening's data, so loading, viewing and reloading must all get the
 * same object.
 */
export function openBizDash(): void {
  const opening = {}
  void sources.load(opening)
  // The callback refers to `sheet` before `openSheet` has returned it. That works because
  // `figures` is called only with loaded data, and the load has only just begun when the window is
  // first drawn.
  const sheet: Dialog = openSheet({ title: 'דשבורד עסקי' }, () =>
    sources.view(
      opening,
      'שגיאה בטעינת הנתונים',
      (read) => figures(read, sheet, () => sources.load(opening)),
      5,
    ),
  )
}

type Sources = NonNullable<ReturnType<typeof sources.of>>

/** `sheet`: the dashboard's window. `reload`: reloads its figures. */
function figures({ income, packages }: Sources, sheet: Dialog, reload: () => unknown): TemplateResult {
  // The income figure, its label and the list of this month's receipts must all mean the same
  // first day.
  const first = firstOfMonth()
  const month = monthName(first)
  const account = accounts.of(panel)
  // Without an account this total means nothing, so the tile below tests `account` first and shows
  // a dash instead of a sum.
  const debts = totalOf(largestFirst(account?.clientDebtMap))
  const openMonths = totalOf(largestFirst(account?.openMonthsMap))
  // Missing packages are summed as an empty list, but the tile tests `packages` first, so a failed
  // load shows a dash and not zero.
  const due = sumOf(packages?.map(({ amount }) => ({ amount: amount! })) ?? [])
  const atRisk = churn.of(panel)?.size
  // A trainee counts as active through the last day (0 days left); one without an end counts as -1
  // and is left out. The receipt lists get `reload`, because cancelling a receipt changes these
  // sums. The debt and package lists get `sheet`, because choosing a trainee there closes this
  // window too. At-risk trainees are marked only above zero, and an unknown number is a dash.
  return html`
    ${keyFigures({
      value: income ? reportSum(income.since!) : '—',
      label: html`💰 הכנסות ${month}<br>קבלות מאז ${date(first)}`,
      giant: true,
    })}
    <button class="button small" @click=${() => openReceipts(`הכנסות ${month}`, reload, first)}>📋 הקבלות של ${month}</button>
    <div class="figures">
      ${rowsTile('🏦 סה"כ הכנסות', income?.total, () => openReceipts('סה"כ הכנסות', reload))}
      ${tile('👥 מתאמנים פעילים', known(panel.clients.filter((trainee) => (daysToEnd(trainee) ?? -1) >= 0).length))}
    </div>
    <div class="figures">
      ${rowsTile('⏳ חובות פתוחים', account && debts, () => openDebts('חובות פתוחים', sheet), 'bad')}
      ${rowsTile('📄 יתרת חבילות לגבייה', packages && due, () => openOwedPackages('יתרת חבילות לגבייה', sheet, packages!), 'warn')}
    </div>
    ${openMonths ? html`<p class="quiet">📅 ${OPEN_MONTHS}: <span class="num">${reportSum(openMonths)}</span></p>` : nothing}
    <div class="figures">
      ${tile('🚨 בסיכון נטישה', atRisk ?? '—', atRisk ? 'bad' : '')}
      ${tile(`✨ חדשים ב${month}`, known(panel.clients.filter(({ created_at }) => created_at.slice(0, 10) >= first).length))}
      ${tile('🪙 טוקנים', wallet.balance === null ? '—' : number(wallet.balance))}
    </div>
    <p class="quiet">"מתאמנים פעילים" הם מתאמנים שהליווי שלהם עוד לא הסתיים.</p>`
}

/**
 * Counts made from `panel.clients` go through here, because a list that isn't known yet would
 * otherwise be counted as if it were complete.
 */
const known = (count: number): unknown => (knowsTrainees() ? number(count) : '—')

/** Renders a sum that opens the list of rows behind it, if it is known. `tone` is for a sum above zero. */
const rowsTile = (
  label: string,
  sum: number | null | undefined,
  open: () => void,
  tone?: string,
): TemplateResult =>
  sum == null
    ? tile(label, '—')
    : html`
      <button class="tile to-rows" @click=${open}>${tileContent(html`${label} ${onIcon}`, reportSum(sum), sum ? tone : '')}</button>`
