/** The section for a trainee's package: meetings left, end date, and how much is paid. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isFrozen } from '../../../../domain/calendar.ts'
import { packageEndOf } from '../../../../domain/coaching-period.ts'
import { meetingsLeft, owed, packageStatus, paidFor } from '../../../../domain/packages.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { bindInput, formEnd, moneyField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { bar } from '../../../ui/progress.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, mayEdit } from '../../edit-rights.ts'
import { changeMoney, money, moneySection } from '../../money.ts'
import type { Package } from '../../state.ts'
import { packageForm } from './form.ts'
import './packages.css'

/**
 * Draws the package of the trainee whose card is open, or the form to create one if there is none.
 * What it shows comes from the shared money reading. The two buttons send an addition to the
 * database, and the package that comes back replaces the one in that reading through
 * `changeMoney`, so the card and the trainee list change together without another load. Editing
 * the other fields is left to `packageForm`.
 */
export const packageSection = moneySection('package', (card) => ({
  icon: '📦',
  title: 'חבילת מנוי',
  summary: ({ package: bought }) => (bought ? statusOf(card, bought).label : 'אין חבילה פעילה'),
  body: ({ package: bought }) => (bought ? packageCard(card, bought) : noPackage(card)),
}))

/**
 * The stored status isn't enough: a freeze is kept on the trainee, not on the package, and has to
 * be passed in as well.
 */
const statusOf = ({ trainee }: Card, { status }: Package) =>
  packageStatus(status, isFrozen(trainee.frozen_until))

const noPackage = (card: Card) => html`
  <p class="quiet">אין חבילה פעילה</p>
  ${mayEdit() ? packageForm(card) : nothing}`

function packageCard(card: Card, bought: Package): TemplateResult {
  // A total of 0 stands for unlimited meetings. Then the end date takes the first place, the bar
  // of meetings is left out, and the button for a held meeting loses its emphasis.
  const total = bought.sessions_total ?? 0
  // May be 0 for a package without a price. The payment bar below therefore takes at least 1 as
  // its maximum, so that it never has to measure against zero.
  const price = bought.amount_total ?? 0
  const paid = paidFor(bought)
  // A negative result, say -2, is shown as 0, and the bar gets no value below its range.
  const left = Math.max(0, meetingsLeft(bought))
  const meetings = {
    value: html`<bdi dir="ltr">${left}<span class="quiet package-of">/${total}</span></bdi>`,
    label: 'פגישות נותרות',
  }
  // The trainee is needed beside the package to find the last day. Without one, a dash is shown.
  const lastDay = packageEndOf(bought, card.trainee)
  const end = { value: lastDay ? date(lastDay) : '—', label: 'סיום' }
  const status = statusOf(card, bought)
  const state = { value: status.label, label: 'סטטוס', tone: status.tone }
  return html`
    <div class="package-part">
      ${keyFigures(total ? meetings : end, [state, total ? end : meetings])}
      ${total ? bar({ label: 'פגישות נותרות', value: left, max: total }) : nothing}
    </div>
    <div class="package-part">
      <p class="row"><span class="grow"><b class="num">${inShekels(paid)}</b> <small class="quiet">שולם</small></span><span><small class="quiet">נותר לתשלום</small> <b class="num">${inShekels(owed(bought))}</b></span></p>
      ${bar({ label: 'שולם', value: paid, max: Math.max(price, 1) })}
    </div>
    <div class="buttons">
      <button class=${`button ${total ? 'main' : ''}`} @click=${press(() => addPackageSession(card, bought))}>✓ פגישה בוצעה</button>
      <button class="button" @click=${() => openPaymentModal(card, bought)}>💰 עדכן תשלום</button>
    </div>
    ${
      mayEdit()
        ? fold({
            id: 'package-form',
            icon: '✏️',
            title: 'ערוך חבילה',
            level: 3,
            summary: `${bought.plan_months === 1 ? 'חודש אחד' : `${bought.plan_months ?? '—'} חודשים`} · ${inShekels(price)}`,
            body: () => packageForm(card),
          })
        : nothing
    }`
}

/** Adds held meetings or payments to the package. The database does the sum, so that two devices can add at once. */
async function addTo(
  card: Card,
  { id }: Package,
  more: { p_sessions?: number; p_paid?: number },
): Promise<boolean> {
  const answer = await once(sb.rpc('add_to_package', { p_id: id, ...more }))
  // A refused addition ends here, before the shared reading is touched, so the card keeps its last
  // known numbers. The false result also keeps the callers from announcing success.
  if (!accepted(answer)) return false
  // Takes over the row from the answer instead of adding up here, so additions made on another
  // device show up too.
  changeMoney(card, () => ({ package: answer.data[0] }))
  return true
}

async function addPackageSession(card: Card, bought: Package): Promise<void> {
  if (await addTo(card, bought, { p_sessions: 1 })) toast('✓ פגישה תועדה')
}

function openPaymentModal(card: Card, opened: Package): void {
  // Kept outside `view`, so that a redraw doesn't empty the field. Null means that nothing is
  // typed yet.
  const typed = { amount: null as number | null }
  const save = async () => {
    const paid = typed.amount ?? 0
    // An empty field counts as 0 and is refused. As the amount is added to what was paid, a total
    // that is too high can't be lowered here; the edit form has a field for the total itself.
    if (paid <= 0) return toast('הכנס סכום תקין', 'err')
    // After a failure the sheet stays open with the amount still in it.
    if (!(await addTo(card, opened, { p_paid: paid }))) return
    await sheet.close()
    toast('✓ תשלום עודכן')
  }
  const view = () => {
    // Looks the package up at each drawing, so the total paid follows changes made while the sheet
    // is open. The package it was opened with is just the fallback.
    const now = money.of(card)?.package ?? opened
    return html`
      <form class="stack" novalidate @submit=${press(save)}>
        <p>סה"כ ששולם עד כה: <b class="num">${inShekels(paidFor(now))}</b> מתוך ${inShekels(now.amount_total ?? 0)}</p>
        ${moneyField({
          label: 'סכום חדש ששולם (₪)',
          placeholder: 'הכנס סכום',
          unit: '₪',
          whole: true,
          autofocus: true,
          ...bindInput(typed, 'amount'),
        })}
        ${formEnd(() => sheet.close(), 'שמור')}
      </form>`
  }
  // `save` and `view` are written above this constant but use it only inside callbacks, which run
  // on a press, when it already has its value.
  const sheet = openSheet({ title: '💰 עדכן תשלום' }, view)
}
