/** The assistant's answers to questions. The shown one is computed on every render, so it stays current. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { shownName } from '../../../../domain/address.ts'
import { isFrozen } from '../../../../domain/calendar.ts'
import { daysToEnd, isActive, periodOf } from '../../../../domain/coaching-period.ts'
import { OPEN_MONTHS } from '../../../../domain/debts.ts'
import { goalWord } from '../../../../domain/goal.ts'
import { counted } from '../../../../domain/numbers.ts'
import { matching, named } from '../../../shared/profile/order.ts'
import { date, daysAgo } from '../../../ui/dates.ts'
import { loadFailed, loading } from '../../../ui/loading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { accounts, totalOf } from '../../accounts.ts'
import { churn } from '../../churn-alerts.ts'
import { exposedAreMissing } from '../../deputies.ts'
import { factsFailed, healthOf, reloadFacts } from '../../list/trainees/health.ts'
import { revenueNow, soldThisMonth } from '../../panel/lobby/business.ts'
import { selectClient } from '../../select-client.ts'
import { knowsTrainees, ownTrainees, panel, type Trainee } from '../../state.ts'
import { loadClients } from '../../trainees.ts'
import { atRisk, daysAway, debtors, withOpenMonths } from './facts.ts'
import type { Question } from './intent.ts'

/**
 * Holds one computed result. Its figures are those of the moment the function ran, so staying
 * current means calling that function again, as `follows` in assistant.ts does on every render.
 */
export interface Said {
  markup: TemplateResult
  /** The answer in a few words, for the log. */
  answer: string
}

/**
 * The four looks of an answer: neutral, good news or a finished command, a hint or a refusal, and
 * an error. Only the error has the alert role.
 */
const plain = (content: unknown): TemplateResult => html`<div class="asst-said">${content}</div>`
export const success = (content: unknown): TemplateResult =>
  html`<div class="asst-said good">✅ ${content}</div>`
export const notice = (content: unknown): TemplateResult => html`<div class="asst-said warn">${content}</div>`
export const failure = (why: string): TemplateResult =>
  html`<div class="asst-said bad" role="alert">שגיאה: ${why}</div>`

/** Returns the trainees with this name or email address. If there are none, those of whose name it is only a part. */
export function findTrainees(who: string): readonly Trainee[] {
  // A full match ends the search. Otherwise a trainee whose whole name is also part of a longer
  // name could never be picked without the answer being ambiguous.
  const found = named(panel.clients, who)
  // Blank text stops here with what `named` found, because a search by part of a name has nothing
  // to go on.
  return found.length || !who.trim() ? found : matching(panel.clients, who)
}

/**
 * Checks what the question needs before computing anything, so the entries in `answers` can read
 * the panel without checks of their own. `help` and `revenue` have no entry in `needs` and are
 * answered at once; revenue shows a dash by itself while it is unknown.
 */
export function answerTo(question: Question): Said {
  const isKnown = !needs[question] || (needs[question] === 'list' ? knowsTrainees() : hasFacts())
  return isKnown ? answers[question]() : notYet()
}

/**
 * What must have loaded before a question is answered: the list of trainees, or also their debts, packages and alerts
 * (`facts`). Those load later, and without them a sum or a score would look too good.
 */
const needs: Partial<Record<Question, 'list' | 'facts'>> = {
  debts: 'facts',
  risk: 'facts',
  ending: 'list',
  away: 'list',
  noShows: 'list',
  count: 'list',
  summary: 'facts',
}

/**
 * Debts and alerts load separately, so both are checked. Without the first a debt would read as
 * zero, and without the second a score would lack its alerts.
 */
const hasFacts = (): boolean => knowsTrainees() && !!accounts.of(panel) && !!churn.of(panel)

/**
 * Tells a load that failed from one still running. Whichever step is missing decides: once the
 * list is known it must be the facts, before that it is the list. Only a failure gets the button
 * for trying again.
 */
export function notYet(): Said {
  const hasFailed = knowsTrainees() ? factsFailed() : !!ownTrainees.failure(panel) || exposedAreMissing()
  // Checks the list again at the click, not now. If the list has arrived since the answer was
  // drawn, the click reloads only the facts.
  const again = () => (knowsTrainees() ? reloadFacts() : loadClients())
  return {
    markup: plain(hasFailed ? loadFailed(again, 'הנתונים לא נטענו') : loading()),
    answer: 'הנתונים לא נטענו',
  }
}

/** Says whom the assistant counts as active, because the lobby counts active packages instead. */
const ACTIVE_MEANS = '(בליווי או עם כרטיסייה)'

/**
 * One function for each question; the `Record` type makes a new question in intent.ts fail to
 * compile until it has an entry here. Call them through `answerTo`, which checks `needs` first.
 */
const answers: Record<Question, () => Said> = {
  help: () => ({
    markup: plain(html`
      <p>אני יכול לענות על: ${inBold(ABILITIES)}.</p>
      <p>פעולות: ${inBold(COMMANDS)}.</p>`),
    answer: 'עזרה',
  }),

  revenue: () => ({
    markup: plain(
      html`💰 הכנסה החודש: ${
        revenueNow() === undefined
          ? '—'
          : html`<b class="tone good">${earned()}</b> (${counted(soldThisMonth.of(panel)?.length ?? 0, 'מכירה אחת', 'מכירות')})`
      }`,
    ),
    answer: `הכנסה: ${earned()}`,
  }),

  // Debts and open months are two separate sums and are never added together. The log's text
  // covers debts only, while the markup shows the months below them if there are any.
  debts() {
    const [owing, open] = [debtors(), withOpenMonths()]
    // The total is taken over everybody, though the list is cut at 10 lines: with 12 debtors the
    // title says 12 and gives the sum of all 12, above 10 names.
    const total = inShekels(totalOf(owing))
    // `as const` keeps each pair a tuple. Without it the type would be an array of either kind of
    // element, which `list` doesn't accept as a `Line`.
    const sums = (found: typeof owing) =>
      found.map(([trainee, amount]) => [trainee, html`<b>${inShekels(amount)}</b>`] as const)
    const debts = owing.length
      ? list(
          html`<b>${counted(owing.length, 'לקוח אחד', 'לקוחות')}</b> ${owing.length === 1 ? 'חייב' : 'חייבים'} סה״כ <b class="tone bad">${total}</b>:`,
          sums(owing),
          10,
        )
      : success('אין חובות פתוחים 🎉')
    const months = open.length
      ? list(html`📅 ${OPEN_MONTHS}, סה״כ <b>${inShekels(totalOf(open))}</b>:`, sums(open), 10)
      : nothing
    return {
      markup: html`${debts}${months}`,
      answer: owing.length ? `חוב: ${total} · ${owing.length}` : 'אין חובות',
    }
  },

  // `atRisk` sorts the lowest score first, so the limit of 10 lines leaves out those least at
  // risk. The title still counts everybody found, and each line gives only the first reason.
  risk() {
    const found = atRisk()
    if (!found.length) return { markup: success('אין לקוחות בסיכון גבוה כרגע 💪'), answer: 'אין בסיכון' }
    return {
      markup: list(
        html`<b>${counted(found.length, 'לקוח אחד', 'לקוחות')} בסיכון:</b>`,
        found.map(({ trainee, score, tone, reasons }) => [
          trainee,
          html`<b class=${`tone ${tone}`}>${score}</b> (${reasons[0]})`,
        ]),
        10,
      ),
      answer: `בסיכון: ${found.length}`,
    }
  },

  ending() {
    // The window runs from a week ago to two weeks ahead, both ends included: -7, 0 and 14 are in,
    // -8 and 15 are out. The soonest comes first, so periods that have already ended lead the
    // list. `endsWithin` rejects a trainee without an end, which is why the sort may use `!`.
    // Sorting the filtered copy leaves the panel's own order alone.
    const found = panel.clients
      .filter((trainee) => endsWithin(-7, 14, trainee) && !isFrozen(trainee.frozen_until))
      .sort((one, other) => daysToEnd(one)! - daysToEnd(other)!)
    if (!found.length) return { markup: success('אף אחד לא מסיים בשבועיים הקרובים'), answer: 'אין מסיימים' }
    return {
      markup: list(
        html`<b>${counted(found.length, 'אחד מסיים', 'מסיימים')} בקרוב:</b>`,
        found.map((trainee) => [trainee, whenEnds(daysToEnd(trainee)!)]),
      ),
      answer: `מסיימים: ${found.length}`,
    }
  },

  away() {
    // Needs seven full days: after 6 days and 23 hours `daysAway` still gives 6. For somebody who
    // has never opened the app it gives null, which counts as 0 here and keeps them out, so the
    // sort sees numbers only.
    const found = panel.clients
      .filter((trainee) => (daysAway(trainee) ?? 0) >= 7)
      .sort((one, other) => daysAway(other)! - daysAway(one)!)
    if (!found.length) return { markup: success('כולם נכנסו בשבוע האחרון 👏'), answer: 'כולם פעילים' }
    return {
      markup: list(
        html`<b>${counted(found.length, 'אחד לא נכנס', 'לא נכנסו')} שבוע+:</b>`,
        found.map((trainee) => [trainee, html`<span class="tone warn">${daysAway(trainee)} ימים</span>`]),
        12,
      ),
      answer: `לא נכנסו: ${found.length}`,
    }
  },

  noShows() {
    // A missing count is read as 0, so that the filter and the sort compare plain numbers.
    const count = ({ no_show_count }: Trainee) => no_show_count ?? 0
    const found = panel.clients
      .filter((trainee) => count(trainee) >= 1)
      .sort((one, other) => count(other) - count(one))
    if (!found.length) return { markup: success('אין היעדרויות רשומות ✓'), answer: 'אין היעדרויות' }
    return {
      markup: list(
        html`<b>${found.length === 1 ? 'אחד' : found.length} עם היעדרויות:</b>`,
        found.map((trainee) => [trainee, html`<span class="tone bad">${count(trainee)}</span>`]),
        12,
      ),
      answer: `היעדרויות: ${found.length}`,
    }
  },

  count() {
    // The arrow function passes on the trainee alone; `filter` would also hand its index to
    // `isActive`. Active and frozen are counted independently, so the figures needn't add up to
    // the total.
    const [active, all] = [panel.clients.filter((one) => isActive(one)).length, panel.clients.length]
    const frozen = panel.clients.filter(({ frozen_until }) => isFrozen(frozen_until)).length
    return {
      markup: plain(
        html`👥 <b>${counted(all, 'לקוח אחד', 'לקוחות')}</b> בסך הכל · <span class="tone good">${counted(active, 'אחד פעיל', 'פעילים')}</span> ${ACTIVE_MEANS}${
          frozen ? ` · ${counted(frozen, 'אחד מוקפא', 'מוקפאים')} ❄️` : nothing
        }`,
      ),
      answer: `לקוחות: ${active}/${all}`,
    }
  },

  // Uses the same helpers as the single questions, so its sums agree with theirs. An unknown
  // income shows as a dash and doesn't hold up the other lines.
  summary() {
    const [active, risky] = [panel.clients.filter((one) => isActive(one)).length, atRisk().length]
    // Narrower than the window of `ending`: from today to seven days ahead, so a period that ended
    // yesterday (-1) isn't counted.
    const ending = panel.clients.filter((trainee) => endsWithin(0, 7, trainee))
    return {
      markup: plain(html`
        <p><b>📋 סיכום להיום:</b></p>
        <p>👥 ${counted(active, 'אחד פעיל', 'פעילים')} מתוך ${panel.clients.length} ${ACTIVE_MEANS}</p>
        <p>🚨 ${risky} בסיכון</p>
        <p>⏳ ${counted(ending.length, 'אחד מסיים', 'מסיימים')} השבוע</p>
        <p>💰 הכנסה החודש ממכירות: ${earned()}</p>
        <p>💸 חוב פתוח: ${inShekels(totalOf(debtors()))}</p>
        ${openMonthsLine(totalOf(withOpenMonths()))}`),
      answer: `סיכום: ${active} פע׳ · ${risky} סיכון · ${earned()}`,
    }
  },
}

/** Returns a trainee's main facts, with a button that opens their card. */
export function detailsOf(trainee: Trainee): Said {
  const { email, phone, goal, sessions_remaining, no_show_count } = trainee
  const { coaching_end } = periodOf(trainee)
  // A trainee's details wait only for the list, not for the facts, so health may still be missing.
  // A missing health shows a dash, while a score of null means that the trainee is frozen and has
  // none.
  const health = healthOf(trainee)
  // No entry in the map means no debt. The markup checks `accounts` again, because this 0 also
  // stands for accounts that haven't loaded, and then the line must show a dash instead of
  // disappearing.
  const debt = accounts.of(panel)?.clientDebtMap.get(email) ?? 0
  const away = daysAway(trainee)
  return {
    markup: plain(html`
      <p><b>${shownName(trainee)}</b> ${
        health?.score === null
          ? '· מוקפא ❄️'
          : html`· בריאות <b class=${`tone ${health?.tone ?? ''}`}>${health?.score ?? '—'}</b>`
      }</p>
      <p>📞 <bdi dir="ltr">${phone || '—'}</bdi> · 🎯 ${goal ? goalWord(goal) : '—'}</p>
      <p>📅 ליווי עד: ${coaching_end ? date(coaching_end) : '—'}${
        sessions_remaining && sessions_remaining > 0
          ? ` · 🎫 ${counted(sessions_remaining, 'אימון אחד', 'אימונים')}`
          : nothing
      }</p>
      ${accounts.of(panel) ? (debt > 0 ? html`<p>💸 חוב: ${inShekels(debt)}</p>` : nothing) : html`<p>💸 חוב: —</p>`}
      ${openMonthsLine(accounts.of(panel)?.openMonthsMap.get(email) ?? 0)}
      ${no_show_count ? html`<p>🚫 ${counted(no_show_count, 'היעדרות אחת', 'היעדרויות')}</p>` : nothing}
      <p>${away === null ? '👁 טרם נכנס' : `👁 נכנס ${daysAgo(away)}`}</p>
      <button type="button" class="button" @click=${() => selectClient(email)}>פתח כרטיס מלא ←</button>`),
    answer: `פרטי ${shownName(trainee)}`,
  }
}

/**
 * Leaves the line out for a sum of 0.
 */
const openMonthsLine = (sum: number) => (sum ? html`<p>📅 ${OPEN_MONTHS}: ${inShekels(sum)}</p>` : nothing)

/**
 * Lists every match and picks none. `forOne` returns this before it runs a command, so an unclear
 * name changes nothing.
 */
export const ambiguous = (found: readonly Trainee[]): Said => ({
  markup: notice(`כמה התאמות: ${found.map(shownName).join(', ')} — פרט יותר`),
  answer: 'רב-משמעי',
})

/**
 * Also the answer when no trainee matches: `intentOf` treats any line it doesn't recognise as a
 * name, so the two cases can't be told apart.
 */
export const notUnderstood: Said = {
  markup: notice(
    html`לא הבנתי 🤔 נסה: "כמה לקוחות פעילים", "מי חייב כסף", "פרטי לקוח [שם]", או כתוב <b>עזרה</b>`,
  ),
  answer: 'לא הובן',
}

/**
 * Shown by `help` only. Nothing ties these texts to the patterns in intent.ts, so a new question
 * or a changed wording must be entered here too.
 */
const ABILITIES = [
  'כמה לקוחות פעילים',
  'מי בסיכון',
  'מי חייב כסף',
  'הכנסה החודש',
  'מי מסיים בקרוב',
  'מי לא נכנס שבוע',
  'מי לא הגיע (היעדרויות)',
  'סיכום היום',
  'פרטי לקוח [שם]',
]
const COMMANDS = ['תזכורת [שם]', 'הקפא [שם] [ימים]', 'הפשר [שם]']

const inBold = (words: readonly string[]) =>
  words.map((word, index) => html`${index ? ' · ' : nothing}<b>${word}</b>`)

type Line = readonly [trainee: Trainee, what: TemplateResult]

/**
 * Without `most` all lines are shown. The title comes from the caller and isn't adjusted when
 * lines are cut.
 */
const list = (title: TemplateResult, lines: readonly Line[], most = lines.length): TemplateResult =>
  plain(html`
    <p>${title}</p>
    ${lines.slice(0, most).map(([trainee, what]) => html`<p>• ${shownName(trainee)} — ${what}</p>`)}`)

/** Returns this month's income, or a dash while it is unknown: zero would be wrong. */
const earned = (): string => {
  const revenue = revenueNow()
  return revenue === undefined ? '—' : inShekels(revenue)
}

/**
 * Both ends are included. A trainee whose period has no end is never within the range.
 */
function endsWithin(from: number, to: number, trainee: Trainee): boolean {
  const days = daysToEnd(trainee)
  return days !== null && days >= from && days <= to
}

/**
 * Negative days must be handled first, since they would also pass the truth test below. So -3
 * reads as ended three days ago, 0 as today, 1 as tomorrow and 5 as in five days.
 */
function whenEnds(days: number): TemplateResult {
  if (days < 0) return html`<span class="tone bad">פג ${daysAgo(-days)}</span>`
  if (days === 1) return html`מחר`
  return days ? html`בעוד ${days} ימים` : html`<span class="tone warn">היום</span>`
}
