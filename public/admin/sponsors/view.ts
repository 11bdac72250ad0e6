/** Sponsors: coaches who bring people. Shows what each is owed for a month. The payment itself happens elsewhere. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { number } from '../../../domain/numbers.ts'
import { rewardOf, rewardsOf } from '../../../domain/sponsors.ts'
import { sumText } from '../../../domain/sums.ts'
import { sb } from '../../backend.ts'
import { editing } from '../../rows/editing.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { bindChange, numberField, selectField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { keyFigures } from '../../ui/key-figures.ts'
import { listRow } from '../../ui/list-row.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, changeCoach, coaches, coachList, wholePage } from '../people.ts'
import { chosenMonth, inMonth, months, monthText } from './month.ts'
import { peopleList } from './people.ts'
import { isDone, type Payment, type Person, payments, referred } from './sponsors.ts'
import './sponsors.css'
import { draftOf, forgetTyped } from './typed.ts'

const loadOnce = recordOf((_opening: object) => {
  // Drops what was typed at the last opening. This has to happen before the forms are drawn, or
  // `draftOf` would hand them the old objects. That is why `sponsorsView` calls `loadOnce` first.
  forgetTyped()
  void Promise.all([referred.load(wholePage), payments.load(wholePage)])
})

/**
 * Builds the screen from three lists: coaches, payments and people. Sponsors' cards need all
 * three, so the views are nested and a card is drawn only once both payments and people are there.
 * The form for adding a sponsor is drawn in any case.
 */
export function sponsorsView(opening: object): TemplateResult {
  loadOnce(opening)
  const sponsors = coachList().filter(({ is_presenter }) => is_presenter)
  // Offers only coaches who have a role other than `pending` and aren't sponsors yet. A coach with
  // an empty or missing role is left out.
  const others = coachList().filter(({ is_presenter, role }) => !is_presenter && role && role !== 'pending')
  const draft = addOn(opening)
  return html`
    <div class="stack" id="sponsors">
      <section class="card">
        <h2>🎤 פרזנטורים / ספונסרים</h2>
        <div class="grid">
          ${selectField({
            label: 'חודש חישוב:',
            choices: months().map((one) => [one, monthText(`${one}-01`)] as const),
            value: chosenMonth.month,
            change: (month) => update(chosenMonth, { month }),
          })}
          ${selectField({
            label: 'מאמן',
            choices:
              others.length || !coaches.of(wholePage)
                ? [['', '— בחר מאמן —'], ...others.map((coach) => [coach.email, nameOf(coach)] as const)]
                : [['', '— אין מאמנים זמינים —']],
            ...bindChange(draft, 'email'),
          })}
        </div>
        <button class="button" ?disabled=${!draft.email} @click=${press(() => addPresenter(draft))}>+ הגדר כפרזנטור</button>
      </section>
      ${
        !coaches.of(wholePage)
          ? coaches.view(wholePage, 'המאמנים לא נטענו', () => nothing)
          : sponsors.length
            ? payments.view(wholePage, 'התשלומים לא נטענו', (paid) =>
                referred.view(wholePage, 'האנשים לא נטענו', (people) =>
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

/**
 * One choice of coach for each opening, so it starts empty when the screen is opened again. The
 * chosen month, by contrast, lives in `chosenMonth` and lasts until the page is closed.
 */
const addOn = recordOf((_opening: object) => ({ email: '' }))

/**
 * Relies on the button being disabled while `email` is empty. The address is copied out first,
 * because the draft is emptied before the address is used for the last time.
 */
async function addPresenter(draft: { email: string }): Promise<void> {
  const { email } = draft
  const change = sb.from('coaches').update({ is_presenter: true }).eq('email', email)
  // The returned address shows that a coach was really updated. If none matched, `isDone` says so
  // and reloads the lists, and the choice stays in the form.
  if (!(await isDone(change.returning('email')))) return
  draft.email = ''
  // Sets the flag on the coach known here as well, so the next draw moves them from the choices to
  // the cards without loading the coaches again.
  changeCoach(email, { is_presenter: true })
  toast('הוגדר כפרזנטור ✓')
}

/**
 * Clears only the flag. People, payments and percentages stay stored, as the question promises, so
 * they show again if the coach is made a sponsor once more.
 */
async function removePresenter({ email }: Coach): Promise<void> {
  if (!(await ask('לבטל את הפרזנטור? (הנתונים שנצברו יישמרו)', { yes: 'בטל פרזנטור', no: 'השאר' }))) return
  const change = sb.from('coaches').update({ is_presenter: false }).eq('email', email)
  if (await isDone(change.returning('email'))) changeCoach(email, { is_presenter: false })
}

const kindText = (kind: string): string => (kind === 'first' ? 'חבילה ראשונה' : 'חודש המשך')

/**
 * `people` and `paid` are this sponsor's rows from all months. The key figures and `monthLines`
 * get only the chosen month, while the list of people gets everything, so the two parts of a card
 * can rightly show different sums.
 */
function sponsorCard(sponsor: Coach, people: readonly Person[], paid: readonly Payment[]): TemplateResult {
  // Cash and tokens are kept apart and never added together. The token figure is left out when it
  // is zero, but the cash figure shows even then.
  const { cash, tokens } = rewardsOf(sponsor, paid.filter(inMonth))
  // A percentage that was never set reads as 0 in the sentence on the card. The sponsor passed to
  // `rewardsOf` isn't changed by this.
  const first = sponsor.presenter_first_pct ?? 0
  const later = sponsor.presenter_recurring_pct ?? 0
  const inTokens = sponsor.presenter_recurring_type === 'tokens'
  return html`
    <section class="card">
      <header class="head">
        <div><h2>🎤 <bdi>${nameOf(sponsor)}</bdi></h2><small class="quiet"><bdi dir="ltr">${sponsor.email}</bdi>${sponsor.referral_code ? html` · קוד: <bdi dir="ltr">${sponsor.referral_code}</bdi>` : nothing}</small></div>
        <button class="button bare small" @click=${press(() => removePresenter(sponsor))}>בטל פרזנטור</button>
      </header>
      ${keyFigures({ value: html`${number(cash)} ₪`, label: `💰 מגיע לפרזנטור ב-${monthText(`${chosenMonth.month}-01`)}` }, tokens ? [{ value: number(tokens), label: 'טוקנים' }] : [])}
      <p class="quiet">תגמול: ${number(first)}% על חבילה ראשונה, ${number(later)}% על כל חודש המשך (${inTokens ? 'בטוקנים' : 'במזומן'}).</p>
      ${monthLines(sponsor, people, paid.filter(inMonth))}
      <div class="surface">
        ${fold({ id: `sponsor-rates-${sponsor.id}`, level: 3, icon: '⚙️', title: 'אחוזים ותגמול', body: () => rates(sponsor) })}
        ${fold({
          id: `sponsor-people-${sponsor.id}`,
          level: 3,
          icon: '👥',
          title: `אנשים שהביא (${people.length})`,
          body: () => peopleList(sponsor, people, paid),
        })}
      </div>
    </section>`
}

/**
 * Expects payments already narrowed to the chosen month and doesn't filter again. Each line shows
 * the sum, the percentage and the reward, so the total above can be checked by hand.
 */
function monthLines(sponsor: Coach, people: readonly Person[], paid: readonly Payment[]): unknown {
  if (!paid.length) return html`<p class="quiet">אין תשלומים בחודש זה.</p>`
  // Looks names up by address. The address itself is shown when the person has no name, or when a
  // payment belongs to nobody in the list.
  const names = new Map(people.map(({ referred_email, referred_name }) => [referred_email, referred_name]))
  // Each reward is rounded for display only, so the lines may differ slightly from the total
  // above: two rewards of 10.4 each show as 10, though together they make 20.8.
  return html`<ul class="list">${paid.map((payment) => {
    const { percent, amount, inTokens } = rewardOf(sponsor, payment)
    return listRow({
      title: html`<bdi>${names.get(payment.referred_email) || payment.referred_email}</bdi>`,
      note: `${kindText(payment.kind)} · ${sumText(payment.amount)}₪ × ${number(percent)}%`,
      value: `${number(Math.round(amount))} ${inTokens ? 'טוקנים' : '₪'}`,
    })
  })}</ul>`
}

/** One sponsor at one opening of the screen. */
const openingOf = ({ id }: Coach) => draftOf(`rates ${id}`, () => ({ id }))

/**
 * Edits a coach found by id. The opening holds just that id, and the row is looked up in the
 * current list, so a reload of the coaches doesn't leave the form tied to an old row.
 */
const form = editing(
  { of: (opening: { id: number }) => coachList().find(({ id }) => id === opening.id) },
  (sponsor) => sponsor,
)

function rates(sponsor: Coach): TemplateResult {
  // `openingOf` returns the same object until `forgetTyped` runs. `savePresenterConfig` asks for
  // it in the same way and so reaches the draft typed here. A fresh `{ id }` in either place would
  // be a different opening.
  const opening = openingOf(sponsor)
  // The draft exists because `sponsorsView` takes its sponsors from `coachList()`, the same list
  // in which `form` looks for the id.
  const { presenter_first_pct, presenter_recurring_pct, presenter_recurring_type } =
    form.draft(opening)!.typed
  // Records a change to one field and leaves the others alone. The number fields turn an emptied
  // input into 0, so clearing a percentage means no reward, not a missing value.
  const type = (change: Partial<Coach>) => form.type(opening, change)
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

/**
 * Sends only the fields that differ, so a save doesn't overwrite other columns of the coach with
 * values this page read earlier.
 */
async function savePresenterConfig(sponsor: Coach): Promise<void> {
  const changes = form.changes(openingOf(sponsor))
  // With nothing changed, no request is sent, as there would be no column to set. The owner still
  // sees the confirmation.
  if (Object.keys(changes).length) {
    const change = sb.from('coaches').update(changes).eq('id', sponsor.id)
    if (!(await isDone(change.returning('email')))) return
  }
  // Reached only when the database took the changes or there were none. The card reads its
  // percentages from the known coach, so the rewards follow the new rates at the next draw. After
  // a failure the typed values stay in the form.
  changeCoach(sponsor.email, changes)
  toast('הגדרות פרזנטור נשמרו ✓')
}
