/**
 * Presenters market the shop or the app for a share of each deal's profit. The shop's bot asks buyers which presenter
 * sent them.
 */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { number } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { storeRow } from '../../rows/latest.ts'
import { reading } from '../../rows/reading.ts'
import { ask } from '../../ui/ask.ts'
import { avatar } from '../../ui/avatar.ts'
import { press } from '../../ui/button.ts'
import { checkField, formEnd, numberField, selectField, textField } from '../../ui/field.ts'
import { deleteIcon, editIcon } from '../../ui/icons.ts'
import { loadFailed, skeleton } from '../../ui/loading.ts'
import { openSheet } from '../../ui/sheet.ts'
import { toast } from '../../ui/toast.ts'
import { wholePage } from '../people.ts'
import { commissions } from './commissions.ts'
import { add, draftOf, mayLeave, refuse, save, type, valueIn } from './draft.ts'

type Presenter = Tables['presenters']['row']

/**
 * The keys are the values stored in the markets column, and their order here is the order of the
 * choices in the editor.
 */
const MARKETS = { app: 'האפליקציה', shop: 'החנות', both: 'שניהם' } as const

/**
 * Sorted by name in the query, so a renamed presenter takes the new place only after the load that
 * follows saving.
 */
export const presenters = reading((_: typeof wholePage) => sb.from('presenters').select().order('name'))

export const presentersCard = (): TemplateResult => html`
  <section class="card">
    <header class="head">
      <h2>🎤 פרזנטורים</h2>
      <button class="button small" @click=${() => editPresenter()}>+ הגדר פרזנטור</button>
    </header>
    <p class="quiet">מי שמשווק את החנות מופיע ככפתור בבוט ההזמנות. האחוז נשמר בכל עסקה בנפרד, כך ששינוי עתידי אינו משנה עסקאות שכבר בוצעו.</p>
    ${list()}
  </section>`

/**
 * Looks for a failure before looking for rows, so that a failed load offers a retry with its
 * reason and not an endless skeleton. Undefined rows mean that nothing has loaded yet, while an
 * empty array means that there are no presenters.
 */
function list(): TemplateResult {
  const failure = presenters.failure(wholePage)
  if (failure) return loadFailed(() => presenters.load(wholePage), `שגיאה: ${failure.message}`)
  const rows = presenters.of(wholePage)
  if (!rows) return skeleton(2)
  return rows.length
    ? html`<ul class="list">${rows.map(row)}</ul>`
    : html`<p class="quiet">אין פרזנטורים עדיין.</p>`
}

/**
 * A stored value without a label in MARKETS is shown as it is, so an unknown one doesn't leave a
 * gap in the line.
 */
const marketName = (market: string): string => MARKETS[market as keyof typeof MARKETS] ?? market

function row(presenter: Presenter): TemplateResult {
  const { name, active, markets, phone, pct } = presenter
  // Destructuring takes a whole code point, where an index could cut an emoji in half. A blank
  // name gives undefined.
  const [firstLetter] = name.trim()
  return html`
    <li class=${`entry presenter ${active ? '' : 'off'}`}>
      ${avatar(firstLetter)}
      <div class="text">
        <b><bdi>${name}</bdi>${active ? '' : ' · לא פעיל'}</b>
        <small>משווק: ${marketName(markets)}${phone ? html` · <bdi dir="ltr">${phone}</bdi>` : ''}</small>
      </div>
      <div class="sum"><b class="num">${number(pct)}%</b></div>
      <div class="actions">
        <button class="button icon" title="עריכה" aria-label=${`עריכה: ${name}`} @click=${() => editPresenter(presenter)}>${editIcon}</button>
        <button class="button icon" title=${active ? 'כבה' : 'הפעל'} aria-label=${`${active ? 'כבה' : 'הפעל'}: ${name}`} @click=${press(() => togglePresenter(presenter))}>${active ? '👁' : '🙈'}</button>
        <button class="button icon" title="מחיקה" aria-label=${`מחיקה: ${name}`} @click=${press(() => deletePresenter(presenter))}>${deleteIcon}</button>
      </div>
    </li>`
}

/**
 * Without a presenter it edits a new row. The defaults given here count as stored, not typed:
 * closing an untouched form asks nothing, yet add still sends them, because it spreads the stored
 * part into the new row.
 */
function editPresenter(presenter?: Presenter): void {
  const draft = draftOf<Presenter>(presenter ?? { markets: 'app', active: true })
  const sheet = openSheet(
    { title: presenter ? 'עריכת פרזנטור' : 'פרזנטור חדש', mayClose: () => mayLeave(draft) },
    (): TemplateResult => html`
      <form class="stack" novalidate @submit=${press(savePresenter)}>
        ${textField({ label: 'שם *', placeholder: 'שם הפרזנטור', maxLength: 60, autofocus: true, value: valueIn(draft, 'name') ?? '', input: (name) => type(draft, { name }) })}
        ${textField({ label: 'טלפון', type: 'tel', placeholder: 'לא חובה', maxLength: 30, value: valueIn(draft, 'phone') ?? '', input: (phone) => type(draft, { phone }) })}
        ${selectField({
          label: 'מה הוא משווק',
          value: valueIn(draft, 'markets')!,
          choices: Object.entries(MARKETS),
          change: (markets) => type(draft, { markets }),
        })}
        ${numberField({
          label: 'אחוז מכל עסקה',
          placeholder: '10',
          unit: '%',
          step: 0.5,
          min: 0,
          max: 100,
          value: valueIn(draft, 'pct') ?? null,
          input: (pct) => type(draft, { pct: pct as number }),
        })}
        ${textField({ label: 'הערה', placeholder: 'תנאי החוזה, לא חובה', maxLength: 500, value: valueIn(draft, 'note') ?? '', input: (note) => type(draft, { note }) })}
        ${checkField({ label: 'פעיל — מוצג לבחירה בבוט', value: valueIn(draft, 'active'), change: (active) => type(draft, { active }) })}
        ${formEnd(() => sheet.close(), '💾 שמור', draft.mistake, draft.isSaving && 'שומר...')}
      </form>`,
  )

  async function savePresenter(): Promise<void> {
    // An emptied field leaves null in the draft, which counts as 0 here and in the row that is
    // written.
    const pct = valueIn(draft, 'pct') ?? 0
    if (!valueIn(draft, 'name')?.trim()) return refuse(draft, 'יש להזין שם')
    // Written as a negated range so that NaN is refused too; NaN would pass a test for below 0 or
    // above 100.
    if (!(pct >= 0 && pct <= 100)) return refuse(draft, 'האחוז חייב להיות בין 0 ל-100')
    // The percentage is replaced only if the change already has one. With 10 stored and the field
    // emptied, the change holds null and 0 is written. If the field wasn't touched, the column
    // stays out of the write, so a newer value from another page isn't overwritten.
    const isStored = await save(draft, (change) => {
      const row = 'pct' in change ? { ...change, pct } : change
      return presenter
        ? storeRow('presenters', { id: presenter.id }, row, { follows: presenter })
        : add('presenters', draft, row)
    })
    // The sheet stays open with everything typed, and save has already put the reason in the draft
    // for the form to show.
    if (!isStored) return
    await sheet.close()
    toast(presenter ? 'הפרזנטור עודכן ✓' : 'הפרזנטור נוסף ✓')
    await presenters.load(wholePage)
  }
}

/**
 * Writes the opposite of the state that was shown, not of the stored one. If two pages both show
 * an active presenter and both press, each writes false, and the second press doesn't switch the
 * first one back.
 */
async function togglePresenter({ id, active }: Presenter): Promise<void> {
  const change = sb.from('presenters').update({ active: !active }).eq('id', id)
  // An update that matches no row is not an error in itself. Asking for the id back is what
  // reveals that the presenter is gone.
  if (succeeded(await change.returning('id'), 'הפרזנטור כבר נמחק'))
    toast(active ? 'הפרזנטור כובה' : 'הפרזנטור הופעל ✓')
  // Loads after a failure as well, so that a row deleted elsewhere leaves the list.
  await presenters.load(wholePage)
}

async function deletePresenter({ id, name }: Presenter): Promise<void> {
  const question = `למחוק את ${name}?\n\nעסקאות שכבר בוצעו שומרות את השם והאחוז שלו. כדי רק להסתיר אותו מהבוט, עדיף לכבות אותו (👁).`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const answer = await sb.from('presenters').delete().eq('id', id).returning('id')
  if (succeeded(answer, 'הפרזנטור כבר נמחק')) toast('נמחק')
  // Both cards are read again whatever the answer was, and together, so that neither load waits
  // for the other.
  await Promise.all([presenters.load(wholePage), commissions.load(wholePage)])
}
