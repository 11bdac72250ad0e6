/** The lists behind the dashboard's figures: the receipts that make up a sum, or the trainees who owe it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Procedures } from '../../../../backend/client/client.ts'
import { nameOf } from '../../../../domain/address.ts'
import { OPEN_MONTHS } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { date } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { listRow } from '../../../ui/list-row.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { accounts, largestFirst, type Sum } from '../../accounts.ts'
import { showMoney } from '../../money.ts'
import { selectSection } from '../../select-client.ts'
import { panel, traineeOf } from '../../state.ts'
import { formerDebts, openFormerAccount } from '../debts/former.ts'
import { receiptMenu } from '../receipts/menu.ts'

type Owed = Procedures['owed_packages']['result'][number]

interface Opening {
  /** The first day to include. Without it, the list includes all receipts. */
  since?: string
}

const receipts = reading(({ since }: Opening) => {
  const all = sb
    .from('receipts')
    .select('id,receipt_number,client_email,client_name,amount,receipt_date')
    .eq('coach_email', panel.coachEmail)
    .isNull('cancelled_at')
    .order('receipt_date', 'desc')
    .order('id', 'desc')
  return since ? all.gte('receipt_date', since) : all
})

const SHOWN_FIRST = 30

/** `changed` runs after a receipt was cancelled. */
export function openReceipts(title: string, changed: () => unknown, since?: string): void {
  const opening: Opening = { since }
  const reload = () => Promise.all([receipts.load(opening), changed()])
  void receipts.load(opening)
  openSheet({ title }, () =>
    receipts.view(opening, 'הקבלות לא נטענו', (rows) => {
      if (!rows.length) return html`<p class="quiet">אין קבלות עדיין</p>`
      const { shown, more } = firstFew(opening, rows, SHOWN_FIRST, 'קבלות')
      return html`<ul class="list">${shown.map((receipt) =>
        listRow({
          title: html`<bdi>${receipt.client_name || '—'}</bdi>`,
          note: html`${date(receipt.receipt_date)} · <bdi dir="ltr">${receipt.receipt_number}</bdi>`,
          value: inShekels(receipt.amount),
          actions: receiptMenu(receipt, reload),
        }),
      )}</ul>${more}`
    }),
  )
}

interface Sums {
  heading?: string
  /** The section of the trainee's card that shows the sum. */
  section: string
  /** By the trainee's email. */
  sums: Iterable<Sum<string>>
}

/** Lists trainees by amount, largest first. A press closes the windows and opens the trainee's card at the section. */
function openTrainees(title: string, lists: readonly Sums[], above?: Dialog, below?: () => unknown): void {
  const open = async (email: string, section: string) => {
    await sheet.close()
    await above?.close()
    const card = await selectSection(email, section)
    if (card) await showMoney(card, section)
  }
  const row = ([email, amount]: Sum<string>, section: string): TemplateResult => {
    const trainee = traineeOf(email)
    return html`
      <li><button class="item" ?disabled=${!trainee} @click=${() => open(email, section)}>
        <b class="grow row"><bdi class="clip">${trainee ? nameOf(trainee) : email}</bdi></b><b class="num">${inShekels(amount)}</b>
      </button></li>`
  }
  const views = lists.map(({ heading, section, sums }) => {
    const rows = largestFirst(sums)
    return () => {
      if (!rows.length) return heading ? nothing : html`<p class="quiet">אין</p>`
      const { shown, more } = firstFew(rows, rows, SHOWN_FIRST)
      return html`
        ${heading ? html`<h3>${heading}</h3>` : nothing}
        <ul class="list">${shown.map((sum) => row(sum, section))}</ul>${more}`
    }
  })
  const sheet = openSheet({ title }, () => html`${views.map((view) => view())}${below?.() ?? nothing}`)
}

/** Also lists trainees with open months, who may owe more than their accounts say. */
export function openDebts(title: string, above?: Dialog): void {
  void formerDebts.load(panel)
  const { clientDebtMap = [], openMonthsMap = [] } = accounts.of(panel) ?? {}
  const debts = { section: 'debts', sums: clientDebtMap }
  const openMonths = { heading: OPEN_MONTHS, section: 'payments', sums: openMonthsMap }
  openTrainees(title, [debts, openMonths], above, formerTrainees)
}

/** Former trainees are listed separately: the coach's list of trainees and its sums don't include them. */
const formerTrainees = (): unknown =>
  formerDebts.view(panel, 'החובות של מתאמנים לשעבר לא נטענו', (rows) =>
    rows.length
      ? html`
        <h3>מתאמנים לשעבר</h3>
        <ul class="list">${rows.map(
          ({ client_email: email, client_name: name, balance, pending }) => html`
          <li><button class="item" @click=${() => openFormerAccount({ email: email!, name: name! })}>
            <span class="text"><b><bdi>${name}</bdi></b>${pending ? html`<small class="tone warn">⏳ ${inShekels(pending)} מחכים לאישור</small>` : nothing}</span>
            <b class="num">${inShekels(balance!)}</b>
          </button></li>`,
        )}</ul>`
      : nothing,
  )

export const openOwedPackages = (title: string, above: Dialog, packages: readonly Owed[]): void =>
  openTrainees(
    title,
    [{ section: 'package', sums: packages.map(({ client_email, amount }) => [client_email!, amount!]) }],
    above,
  )
