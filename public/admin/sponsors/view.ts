/** Coaches who bring people, and what each of them is owed for a month. Paying them happens elsewhere. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../backend/client/client.ts'
import { isAddress, nameOf, storedAddress } from '../../../domain/address.ts'
import { addDays, todayStr } from '../../../domain/calendar.ts'
import { rewardOf, rewardsOf } from '../../../domain/sponsors.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../session/answers.ts'
import { sendOnce } from '../../session/once.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import { entry } from '../../ui/entry.ts'
import { numberField, selectField, textField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { closeIcon } from '../../ui/icons.ts'
import { leads } from '../../ui/leads.ts'
import { number } from '../../ui/numbers.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, changeCoach, coaches, coachList, desk } from '../people.ts'
import { brought, type Payment, type Person, payments } from './sponsors.ts'
import './sponsors.css'

/** "2026-12"; kept as long as the page is. */
let month = todayStr().slice(0, 7)

/** The last two years, and whatever else was paid for; the newest first. */
const months = (): string[] => {
  const found: string[] = []
  for (
    let day = `${todayStr().slice(0, 7)}-01`;
    found.length < 24;
    day = `${addDays(day, -1).slice(0, 7)}-01`
  )
    found.push(day.slice(0, 7))
  const paid = (payments.of(desk) ?? []).map(({ pay_month }) => pay_month.slice(0, 7))
  return [...new Set([...found, ...paid])].sort().reverse()
}

/** "03.26" */
const monthText = (day: string): string => `${day.slice(5, 7)}.${day.slice(2, 4)}`

/** What is typed on this screen, by what it is about: its rows are read anew meanwhile. */
const drafts = new Map<string, unknown>()
function draftOf<Draft>(about: string, make: () => Draft): Draft {
  if (!drafts.has(about)) drafts.set(about, make())
  return drafts.get(about) as Draft
}

const begun = recordOf((_opening: object) => {
  drafts.clear()
  void Promise.all([brought.load(desk), payments.load(desk)])
})

export function sponsorsView(opening: object): TemplateResult {
  begun(opening)
  const sponsors = coachList().filter(({ is_presenter }) => is_presenter)
  const others = coachList().filter(({ is_presenter, role }) => !is_presenter && role && role !== 'pending')
  const draft = addOn(opening)
  return html`
    <div class="stack" id="sponsors">
      <section class="card">
        <h2>🎤 פרזנטורים / ספונסרים</h2>
        <div class="grid">
          ${selectField({
            label: 'חודש חישוב:',
            value: month,
            choices: months().map((one) => [one, monthText(`${one}-01`)] as const),
            change(chosen) {
              month = chosen
              changed()
            },
          })}
          ${selectField({
            label: 'מאמן',
            value: draft.email,
            choices:
              others.length || !coaches.of(desk)
                ? [['', '— בחר מאמן —'], ...others.map((coach) => [coach.email, nameOf(coach)] as const)]
                : [['', '— אין מאמנים זמינים —']],
            change(email) {
              draft.email = email
              changed()
            },
          })}
        </div>
        <button class="button" ?disabled=${!draft.email} @click=${press(() => addPresenter(draft))}>+ הגדר כפרזנטור</button>
      </section>
      ${
        !coaches.of(desk)
          ? coaches.view(desk, 'המאמנים לא נטענו', () => nothing)
          : sponsors.length
            ? payments.view(desk, 'התשלומים לא נטענו', (paid) =>
                brought.view(desk, 'האנשים לא נטענו', (people) =>
                  sponsors.map((sponsor) =>
                    sponsorCard(
                      sponsor,
                      people.filter(({ presenter_email }) => presenter_email === sponsor.email),
                      paid.filter(({ presenter_email }) => presenter_email === sponsor.email),
                    ),
                  ),
                ),
              )
            : html`<p class="quiet">אין פרזנטורים עדיין — בחר מאמן והגדר אותו כפרזנטור.</p>`
      }
    </div>`
}

const addOn = recordOf((_opening: object) => ({ email: '' }))

/** Says why it failed; true when it was done. */
const isDone = async (answer: PromiseLike<Answer<unknown>>): Promise<boolean> =>
  succeeded(await answer, 'הרשומה כבר לא קיימת')

async function addPresenter(draft: { email: string }): Promise<void> {
  const { email } = draft
  const change = sb.from('coaches').update({ is_presenter: true }).eq('email', email)
  if (!(await isDone(change.returning('email')))) return
  draft.email = ''
  changeCoach(email, { is_presenter: true })
  toast('הוגדר כפרזנטור ✓')
}

async function removePresenter({ email }: Coach): Promise<void> {
  if (!(await ask('לבטל את הפרזנטור? (הנתונים שנצברו יישמרו)', { yes: 'בטל פרזנטור', no: 'השאר' }))) return
  const change = sb.from('coaches').update({ is_presenter: false }).eq('email', email)
  if (await isDone(change.returning('email'))) changeCoach(email, { is_presenter: false })
}

const inMonth = ({ pay_month }: Payment): boolean => pay_month.startsWith(month)
const kindText = (kind: string): string => (kind === 'first' ? 'חבילה ראשונה' : 'חודש המשך')

function sponsorCard(sponsor: Coach, people: readonly Person[], paid: readonly Payment[]): TemplateResult {
  const { cash, tokens } = rewardsOf(sponsor, paid.filter(inMonth))
  const first = sponsor.presenter_first_pct ?? 0
  const later = sponsor.presenter_recurring_pct ?? 0
  const inTokens = sponsor.presenter_recurring_type === 'tokens'
  return html`
    <section class="card">
      <header class="head">
        <div><h2>🎤 <bdi>${nameOf(sponsor)}</bdi></h2><small class="quiet"><bdi dir="ltr">${sponsor.email}</bdi>${sponsor.referral_code ? html` · קוד: <bdi dir="ltr">${sponsor.referral_code}</bdi>` : nothing}</small></div>
        <button class="button bare small" @click=${press(() => removePresenter(sponsor))}>בטל פרזנטור</button>
      </header>
      ${leads({ value: html`${number(cash)} ₪`, label: `💰 מגיע לפרזנטור ב-${monthText(`${month}-01`)}` }, tokens ? [{ value: number(tokens), label: 'טוקנים' }] : [])}
      <p class="quiet">תגמול: ${number(first)}% על חבילה ראשונה, ${number(later)}% על כל חודש המשך (${inTokens ? 'בטוקנים' : 'במזומן'}).</p>
      ${monthLines(sponsor, people, paid.filter(inMonth))}
      <div class="surface">
        ${fold({ id: `sponsor-rates-${sponsor.id}`, level: 3, icon: '⚙️', title: 'אחוזים ותגמול', body: () => rates(sponsor) })}
        ${fold({
          id: `sponsor-people-${sponsor.id}`,
          level: 3,
          icon: '👥',
          title: `אנשים שהביא (${people.length})`,
          body: () => [
            people.length
              ? people.map((person) => personBlock(sponsor, person, paid))
              : html`<p class="quiet">עדיין לא נרשמו אנשים שהובאו.</p>`,
            newPerson(sponsor),
          ],
        })}
      </div>
    </section>`
}

function monthLines(sponsor: Coach, people: readonly Person[], paid: readonly Payment[]): unknown {
  if (!paid.length) return html`<p class="quiet">אין תשלומים בחודש זה.</p>`
  const names = new Map(people.map(({ referred_email, referred_name }) => [referred_email, referred_name]))
  return html`<ul class="list">${paid.map((payment) => {
    const { percent, amount, inTokens } = rewardOf(sponsor, payment)
    return entry({
      title: html`<bdi>${names.get(payment.referred_email) || payment.referred_email}</bdi>`,
      note: `${kindText(payment.kind)} · ${number(payment.amount)}₪ × ${number(percent)}%`,
      value: `${number(Math.round(amount))} ${inTokens ? 'טוקנים' : '₪'}`,
    })
  })}</ul>`
}

type Rates = Pick<Coach, 'presenter_first_pct' | 'presenter_recurring_pct' | 'presenter_recurring_type'>

/** Only what was typed: the others may have been changed on another page. */
const ratesOf = ({ id }: Coach) => draftOf(`rates ${id}`, (): { typed: Partial<Rates> } => ({ typed: {} }))

function rates(sponsor: Coach): TemplateResult {
  const draft = ratesOf(sponsor)
  const { presenter_first_pct, presenter_recurring_pct, presenter_recurring_type } = {
    ...sponsor,
    ...draft.typed,
  }
  const type = (change: Partial<Rates>) => void Object.assign(draft.typed, change)
  return html`
    <form class="stack" novalidate @submit=${press(() => savePresenterConfig(sponsor))}>
      <div class="grid">
        ${numberField({
          label: '% חבילה ראשונה',
          unit: '%',
          value: presenter_first_pct,
          input: (percent) => type({ presenter_first_pct: percent ?? 0 }),
        })}
        ${numberField({
          label: '% חודש המשך',
          unit: '%',
          value: presenter_recurring_pct,
          input: (percent) => type({ presenter_recurring_pct: percent ?? 0 }),
        })}
        ${selectField({
          label: 'סוג תגמול המשך',
          value: presenter_recurring_type || 'cash',
          choices: [
            ['cash', '💵 כסף'],
            ['tokens', '🎫 טוקנים'],
          ],
          change: (kind) => type({ presenter_recurring_type: kind }),
        })}
      </div>
      <button class="button">💾 שמור</button>
    </form>`
}

async function savePresenterConfig(sponsor: Coach): Promise<void> {
  const draft = ratesOf(sponsor)
  const { typed } = draft
  if (Object.keys(typed).length) {
    const change = sb.from('coaches').update(typed).eq('id', sponsor.id)
    if (!(await isDone(change.returning('email')))) return
  }
  draft.typed = {}
  changeCoach(sponsor.email, typed)
  toast('הגדרות פרזנטור נשמרו ✓')
}

/** A line for each: his payments, and the fields for one more, stand in it. */
function personBlock(sponsor: Coach, person: Person, paid: readonly Payment[]): TemplateResult {
  const his = paid.filter(({ referred_email }) => referred_email === person.referred_email)
  const came = html`נכנס: <b class="num">${number(Math.round(his.reduce((sum, { amount }) => sum + amount, 0)))} ₪</b>`
  const email = html`<bdi dir="ltr">${person.referred_email}</bdi>`
  return fold({
    id: `sponsor-person-${person.id}`,
    level: 4,
    title: html`<bdi>${person.referred_name || '—'}</bdi> <small class="quiet only-desk">${email}</small>`,
    summary: came,
    tools: came,
    body: () => [
      html`<small class="quiet only-phone">${email}</small>`,
      paymentList(sponsor, his),
      newPayment(sponsor, person),
    ],
  })
}

const paymentList = (sponsor: Coach, his: readonly Payment[]): TemplateResult =>
  his.length
    ? html`<ul class="list">${his.map((payment) => {
        const { amount, inTokens } = rewardOf(sponsor, payment)
        return entry({
          title: html`<span class=${inMonth(payment) ? '' : 'quiet'}>${monthText(payment.pay_month)} · ${payment.kind === 'first' ? 'ראשונה' : 'המשך'}</span>`,
          // From left to right, as its arrow points.
          value: html`<bdi dir="ltr">${number(payment.amount)}₪ → ${number(Math.round(amount))}${inTokens ? ' טוק' : '₪'}</bdi>`,
          actions: html`<button class="button bare icon" aria-label="מחק תשלום" @click=${press(() => deletePresenterPayment(payment))}>${closeIcon}</button>`,
        })
      })}</ul>`
    : html`<p class="quiet">אין תשלומים עדיין</p>`

function newPayment(sponsor: Coach, person: Person): TemplateResult {
  const draft = paymentOf(person)
  return html`
    <form class="grid payment" novalidate @submit=${press(() => addPresenterPayment(sponsor, person))}>
      ${numberField({
        label: 'סכום ₪',
        value: draft.amount,
        input(amount) {
          draft.amount = amount
        },
      })}
      ${selectField({
        label: 'חודש',
        value: draft.month ?? month,
        choices: months().map((one) => [one, monthText(`${one}-01`)] as const),
        change(chosen) {
          draft.month = chosen
        },
      })}
      ${selectField({
        label: 'סוג',
        value: draft.kind,
        choices: [
          ['first', 'חבילה ראשונה'],
          ['recurring', 'חודש המשך'],
        ],
        change(kind) {
          draft.kind = kind
        },
      })}
      <button class="button">+ תשלום</button>
    </form>
    <button class="button bare small danger" @click=${press(() => deletePresenterReferral(person))}>🗑 הסר איש קשר</button>`
}

const paymentOf = ({ id }: Person) =>
  draftOf(`payment ${id}`, () => ({
    amount: null as number | null,
    kind: 'first',
    month: null as string | null,
    once: sendOnce(),
  }))

async function addPresenterPayment(sponsor: Coach, person: Person): Promise<void> {
  const draft = paymentOf(person)
  const { amount, kind, once } = draft
  if (!amount || !(amount > 0)) return toast('הזן סכום', 'err')
  const row = {
    presenter_email: sponsor.email,
    referred_email: person.referred_email,
    amount,
    kind,
    pay_month: `${draft.month ?? month}-01`,
  }
  const stored = once(row, (entry) =>
    sb
      .from('presenter_payments')
      .insert({ ...row, entry })
      .returning('id'),
  )
  if (!(await isDone(stored))) return
  draft.amount = null
  await payments.load(desk)
}

async function deletePresenterPayment(payment: Payment): Promise<void> {
  const { id, created_at: _, entry: _entry, ...row } = payment
  if (!(await isDone(sb.from('presenter_payments').delete().eq('id', id).returning('id')))) return
  payments.change(desk, (rows) => rows.filter((other) => other.id !== id))
  const back = async () => {
    if (await isDone(sb.from('presenter_payments').insert(row).returning('id'))) await payments.load(desk)
  }
  toast('התשלום נמחק', 'info', { action: { label: 'החזר', run: () => void back() } })
}

async function deletePresenterReferral({ id }: Person): Promise<void> {
  if (!(await ask('להסיר את איש הקשר וכל התשלומים שלו?', { yes: 'הסר', no: 'השאר', danger: true }))) return
  const { data, error } = await sb.rpc('remove_presenter_referral', { p_id: id })
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  if (data === null) toast('הוא כבר הוסר', 'info')
  await Promise.all([brought.load(desk), payments.load(desk)])
}

const personDraft = ({ id }: Coach) =>
  draftOf(`person ${id}`, () => ({ name: '', email: '', once: sendOnce() }))

function newPerson(sponsor: Coach): TemplateResult {
  const draft = personDraft(sponsor)
  return html`
    <form class="grid person" novalidate @submit=${press(() => addPresenterReferral(sponsor))}>
      ${textField({
        label: 'שם',
        maxLength: 80,
        value: draft.name,
        input(name) {
          draft.name = name
        },
      })}
      ${textField({
        label: 'אימייל',
        type: 'email',
        maxLength: 120,
        value: draft.email,
        input(email) {
          draft.email = email
        },
      })}
      <button class="button">+ הוסף איש קשר</button>
    </form>`
}

async function addPresenterReferral(sponsor: Coach): Promise<void> {
  const draft = personDraft(sponsor)
  const email = storedAddress(draft.email)
  if (!isAddress(email)) return toast('הזן אימייל', 'err')
  const row = {
    presenter_email: sponsor.email,
    referred_name: draft.name.trim() || null,
    referred_email: email,
  }
  const stored = draft.once(row, (entry) =>
    sb
      .from('presenter_referrals')
      .insert({ ...row, entry })
      .returning('id'),
  )
  if (!(await isDone(stored))) return
  Object.assign(draft, { name: '', email: '' })
  await brought.load(desk)
}
