/** A coach's card in the table: income, credits, role, trainees and notices. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isAddress, nameOf, storedAddress } from '../../../domain/address.ts'
import { counted } from '../../../domain/numbers.ts'
import { readSalePlans, SHORT_PERIODS } from '../../../domain/sale-plans.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { reading, together } from '../../rows/reading.ts'
import { adminCall } from '../../session/session.ts'
import { settings } from '../../settings.ts'
import { type Notice, wordsOf } from '../../shared/bell/notice.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { dateTime } from '../../ui/dates.ts'
import { update } from '../../ui/draw.ts'
import { textField } from '../../ui/field.ts'
import { firstFew } from '../../ui/first-few.ts'
import { fold } from '../../ui/fold.ts'
import { deleteIcon } from '../../ui/icons.ts'
import { keyFigures } from '../../ui/key-figures.ts'
import { listRow } from '../../ui/list-row.ts'
import { inShekels } from '../../ui/numbers.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { channelEditor, channelName, coachChannel } from '../channels/coach-channel.ts'
import { type Coach, changeCoach, coachMoved, countOf, trainees, traineesOf, wholePage } from '../people.ts'
import { openAdd, openTrainee } from '../trainees/open.ts'
import { recommendation, recommendationEditor } from './recommendation.ts'
import { deleteCoach, roleEditor, roleName } from './roles.ts'
import { walletOf, wallets } from './wallet.ts'

/**
 * The address isn't fixed: saveCoachInfo replaces it when the coach's address changes, and the
 * readings and deletions below take it from here.
 */
interface Opening {
  email: string
}

/**
 * Limits only what is shown. The button under the list deletes all of the coach's notices,
 * including those beyond the fifth.
 */
const MOST_NOTICES = 5

/**
 * Works in two steps, because plans are stored by trainee: first the addresses of the coach's
 * trainees, then sales and both kinds of plan side by side. The trainees found first are passed on
 * as `people`, so they aren't read twice.
 */
const stats = reading(async ({ email }: Opening) => {
  // Don't take them from the page's list, which may still be loading.
  const found = await sb.from('clients').select('email').eq('coach_email', email)
  // Hands the failed answer on as it is, so the card shows an error instead of zeros.
  if (found.error) return found
  const emails = found.data.map((trainee) => trainee.email)
  // A coach without trainees needs no query, so an empty answer of the same shape takes its place
  // and `together` needn't tell the difference. Rows whose plan is null aren't counted: three
  // trainees of whom one has a null plan give 2.
  const plansIn = (table: 'training_plans' | 'nutrition_plans') =>
    emails.length
      ? sb.from(table).select('client_email').in('client_email', emails).notNull('plan')
      : Promise.resolve({ data: [], error: null })
  return together({
    sales: sb.from('coach_sales').select('status,plan_price').eq('coach_email', email),
    training: plansIn('training_plans'),
    menus: plansIn('nutrition_plans'),
    people: Promise.resolve(found),
  })
})

const notices = reading(({ email }: Opening) => sb.rpc('bell_notices', { p_coach: email }))

/**
 * Runs on every draw, so it uses `begin`, while the handlers below use `load` to read again.
 * Income adds up the paid sales only, with a missing price as 0: 300, null and 200 make 500. Sales
 * with the status 'lead' are shown apart, as waiting. The owner's own card has no delete button.
 */
export function coachCard(coach: Coach, opening: Opening): TemplateResult {
  stats.begin(opening)
  notices.begin(opening)
  const listed = traineesOf(coach.email)
  // Undefined while the number isn't known. The key figure then uses the trainees that `stats`
  // found, and the fold's title leaves the number out. A count of 0 is a real answer and is shown.
  const count = countOf(coach.email)
  return html`
    <div class="stack">
      ${stats.view(opening, 'הנתונים לא נטענו', ({ sales, training, menus, people }) => {
        const paid = sales.filter(({ status }) => status === 'paid')
        const waiting = sales.filter(({ status }) => status === 'lead').length
        return html`
          ${keyFigures(
            {
              value: inShekels(paid.reduce((sum, { plan_price }) => sum + (plan_price ?? 0), 0)),
              label: 'הכנסות',
            },
            [
              { value: count ?? people.length, label: 'מתאמנים' },
              { value: paid.length, label: 'עסקאות' },
              { value: training.length, label: 'תוכניות אימון' },
              { value: menus.length, label: 'תפריטי תזונה' },
            ],
          )}
          <p class="row wrap">${salePlans(coach)}${
            waiting
              ? html`<span class="chip warn">⏳ ${counted(waiting, 'ליד אחד ממתין', 'לידים ממתינים')} לסגירה</span>`
              : nothing
          }</p>`
      })}
      ${walletOf(coach, opening)}
      <div class="surface">
        ${fold({ id: 'coach-edit', level: 3, icon: '✏️', title: 'עריכת פרטי מאמן', summary: html`<bdi>${nameOf(coach)}</bdi>`, body: () => details(coach, opening) })}
        ${fold({
          id: 'coach-role',
          level: 3,
          icon: '🎖️',
          title: 'דרגה',
          summary: coach.role === 'regular' ? `${roleName(coach.role)} — צפייה בלבד` : roleName(coach.role),
          body: () => roleEditor(coach, opening),
        })}
        ${fold({
          id: 'coach-channel',
          level: 3,
          icon: '🧭',
          title: 'דרך הגעה',
          summary: channelName(coachChannel(coach).source),
          body: () => channelEditor(coach, opening),
        })}
        ${fold({
          id: 'coach-recommendation',
          level: 3,
          icon: '⭐',
          title: 'מאמנים מומלצים',
          summary: recommendation(coach),
          body: () => recommendationEditor(coach, opening),
        })}
        ${fold({
          id: 'coach-trainees',
          level: 3,
          icon: '👥',
          title: count === undefined ? 'מתאמנים' : `מתאמנים (${count})`,
          summary: listed.slice(0, 3).map(nameOf).join(', '),
          tools: html`<button class="button small" @click=${press(() => openAdd(coach))}>+ הוסף מתאמן</button>`,
          body: () => trainees.view(wholePage, 'המתאמנים לא נטענו', () => traineeRows(opening, coach)),
        })}
        ${fold({ id: 'coach-notices', level: 3, icon: '🔔', title: 'התראות אחרונות', body: () => noticeRows(opening) })}
      </div>
      ${
        coach.email === settings.adminEmail
          ? nothing
          : html`<button class="button bare danger" @click=${press(() => deleteCoach(coach))}>מחק מאמן</button>`
      }
    </div>`
}

/**
 * Plans whose price is zero or missing count as not offered. If none is left, the card says that
 * no plans were set, even if the coach's row holds some.
 */
function salePlans({ plans }: Coach): unknown {
  const offered = readSalePlans(plans).fixed.filter(({ price }) => price)
  if (!offered.length) return html`<span class="quiet">לא הוגדרו מסלולים</span>`
  return [
    html`<span class="quiet">מסלולי ליווי:</span>`,
    ...offered.map(
      ({ months, price, featured }) =>
        html`<span class="chip">${SHORT_PERIODS[months]}: ${inShekels(price)}${featured ? ' ⭐' : nothing}</span>`,
    ),
  ]
}

const MOST_TRAINEES = 30

/**
 * The list comes from the page's trainees, not from `stats`, so the fold waits for that reading
 * before it calls this. How many rows are shown is tied to the opening, so another card starts
 * again with the short list.
 */
function traineeRows(opening: Opening, coach: Coach): unknown {
  const listed = traineesOf(coach.email)
  if (!listed.length) return html`<p class="quiet">אין מתאמנים</p>`
  const { shown, more } = firstFew(opening, listed, MOST_TRAINEES)
  return html`
    <ul class="list">${shown.map(
      (trainee) => html`
      <li><button class="item" @click=${() => openTrainee(trainee.email)}>
        <span class="text"><b><bdi>${nameOf(trainee)}</bdi></b><small><bdi dir="ltr">${trainee.email}</bdi></small></span>
      </button></li>`,
    )}</ul>${more}`
}

/**
 * The reading holds all the rows that came back and only the display is cut, so after a deletion
 * the sixth notice moves up without another request.
 */
const noticeRows = (opening: Opening): unknown =>
  notices.view(opening, 'ההתראות לא נטענו', (rows) =>
    rows.length
      ? html`
        <ul class="list">${rows.slice(0, MOST_NOTICES).map((notice) => noticeRow(opening, notice))}</ul>
        <button class="button bare danger" @click=${press(() => clearNotices(opening))}>🗑 נקה את כל ההתראות של המאמן</button>`
      : html`<p class="quiet">אין התראות</p>`,
  )

function noticeRow(opening: Opening, notice: Notice): TemplateResult {
  const { title, lines } = wordsOf(notice)
  // The separator goes before each line but the first: two lines "a" and "b" are shown as "a · b".
  // An unread notice gets a dot with its own label, since colour alone says nothing to a screen
  // reader.
  return listRow({
    title: notice.read
      ? title
      : html`<span class="dot accent" role="img" aria-label="לא נקראה"></span> ${title}`,
    note: lines.map((line, index) => [index ? ' · ' : nothing, line]),
    more: dateTime(notice.created_at),
    actions: html`<button class="button bare icon" title="מחק התראה זו" aria-label="מחק התראה זו" @click=${press(() => deleteNotice(opening, notice))}>${deleteIcon}</button>`,
  })
}

async function deleteNotice(opening: Opening, { id }: Notice): Promise<void> {
  // Asks for the deleted id, so that the answer tells whether a row was really deleted.
  const answer = await sb.from('coach_notifications').delete().eq('id', id).returning('id')
  // The notice may have been deleted elsewhere, so a failure reads the list again instead of
  // leaving a row that can't be deleted.
  if (!succeeded(answer, 'לא נמחק')) return void notices.load(opening)
  notices.change(opening, (rows) => rows.filter((row) => row.id !== id))
  toast('ההתראה נמחקה')
}

async function clearNotices(opening: Opening): Promise<void> {
  // Taken once, before the question. The address in the opening may change while the question is
  // open, and the deletion must match the address that the owner confirmed.
  const { email } = opening
  const question = `למחוק את כל ההתראות של ${email}?\n\nהפעולה אינה הפיכה. גם שיאים שנספרים לליגה של החודש נמחקים איתן.`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  // Matches by coach, so it also deletes notices that arrived after the list was loaded.
  if (!succeeded(await sb.from('coach_notifications').delete().eq('coach_email', email))) return
  notices.change(opening, () => [])
  toast('ההתראות נמחקו')
}

/**
 * Null means untouched, and an empty string means that the owner emptied the field. With `??` an
 * emptied field stays empty instead of filling up again with the saved value.
 */
const typedOn = recordOf((_opening: Opening) => ({
  name: null as string | null,
  email: null as string | null,
}))

function details(coach: Coach, opening: Opening): TemplateResult {
  const typed = typedOn(opening)
  const type = (change: Partial<typeof typed>) => update(typed, change)
  return html`
    <form class="stack" novalidate @submit=${press(() => saveCoachInfo(coach, opening))}>
      <div class="grid">
        ${textField({ label: 'שם', maxLength: 60, value: typed.name ?? coach.name ?? '', input: (name) => type({ name }) })}
        ${textField({ label: 'מייל (כניסה)', type: 'email', maxLength: 120, value: typed.email ?? coach.email, input: (email) => type({ email }) })}
      </div>
      <button class="button">שמור שינויים</button>
    </form>`
}

/** Saves the name and the address. A new address moves everything that the coach has. */
async function saveCoachInfo(coach: Coach, opening: Opening): Promise<void> {
  const typed = typedOn(opening)
  // An untouched name falls back to the saved one. The check below applies to an address change as
  // well, so a coach without a name needs one before the address can be changed.
  const name = (typed.name ?? coach.name ?? '').trim()
  const email = storedAddress(typed.email ?? coach.email)
  if (!name) return toast('שם לא יכול להיות ריק', 'err')
  if (!isAddress(email)) return toast('מייל לא תקין', 'err')
  // Compares the stored form, so an address that differs only in ways that storedAddress evens out
  // doesn't count as a move.
  const isMoved = email !== coach.email
  // Save the name only if it was typed: it may have been changed on another page.
  const change = typed.name === null ? {} : { name }
  // An address is also what the coach signs in with, so it goes through adminCall and not through
  // a plain update of the row. A newly typed name travels in the same call, so there is no second
  // request that could fail by itself.
  if (isMoved) {
    const question = `שינוי מייל מ-\n${coach.email}\nל-\n${email}\nהשינוי ישפיע על הכניסה למערכת. להמשיך?`
    if (!(await ask(question, { yes: 'המשך', danger: true }))) return
    const move = { old_email: coach.email, new_email: email }
    const { error } = await adminCall({ action: 'rename_email', ...move, ...change })
    if (error) return toast(`שגיאת Auth: ${error}`, 'err')
    opening.email = email // keeps the card open
    // Runs in the background, since the move itself is done. The lists and the wallets are keyed
    // by address and still hold the old one.
    void Promise.all([coachMoved(coach.email, email), wallets.load(wholePage)])
  } else if (typed.name !== null) {
    const answer = await sb.from('coaches').update(change).eq('id', coach.id).returning('email')
    if (!succeeded(answer, 'לא נשמר')) return
  }
  changeCoach(email, change)
  // Back to untouched, so the fields follow the coach's row again. A refused question or a failed
  // save returns earlier and keeps what was typed.
  Object.assign(typed, { name: null, email: null })
  toast(`✓ פרטי המאמן עודכנו${isMoved ? ' (כולל מייל)' : ''}`)
}
