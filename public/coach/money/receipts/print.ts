/** Prints a receipt on one A4 page. Uses only values stored in the receipt, so later changes don't alter old ones. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { chatLink } from '../../../../domain/phone.ts'
import { vatOf } from '../../../../domain/receipts.ts'
import { isUploadedFile } from '../../../../domain/uploaded-file.ts'
import { date } from '../../../ui/dates.ts'
import type { Receipt } from '../../money.ts'
import { openPrintable, printButton } from '../../printable.ts'
import paper from './paper.css?inline'

/** Formats an amount with its agorot: "84.70 ₪". */
export const amountOn = (amount: number): string => `${number(amount, 2)} ₪`

/**
 * Builds the page from the receipt row alone and makes no request; only the footer's date comes
 * from the moment of printing. The receipt number is part of the title, so each printout can be
 * told apart by it.
 */
export const printReceipt = (receipt: Receipt): true =>
  openPrintable({ title: `קבלה ${receipt.receipt_number}`, content: document(receipt), sheet: paper })

/**
 * `event.view` is the window in which the click happened. That may be another window than the one
 * this module runs in, and a bare `window.close()` would aim at the latter. Events without a view
 * do nothing.
 */
const close = (event: MouseEvent) => event.view?.close()

/**
 * Inside this module the name `document` means this function and hides the browser's global.
 * Optional business details and notes drop out together with their markup when they are null or
 * empty, while the coach's email is always printed. Only `licensed` is told apart as a business
 * type: every other value, null included, prints the wording for an exempt business. A cancelled
 * receipt keeps all its amounts and gains a mark in the heading and a stamp.
 */
function document(receipt: Receipt): TemplateResult {
  const { receipt_number, amount, payment_method, notes, client_name, client_email } = receipt
  // A falsy result leaves out both VAT lines, so that only the total remains. The total is always
  // the stored `amount`, never a sum of the two parts.
  const vat = vatOf(receipt)
  // `||` rather than `??`, so an empty business name also gives way to the coach's name.
  const business = receipt.business_name || receipt.coach_name
  // Stored text goes in as lit-html values, which are inserted as text and not parsed as markup.
  // The `bdi` elements keep Latin text, numbers and punctuation from being reordered within the
  // Hebrew lines. `Number` shortens a rate that arrives as a string: "18.00" prints as 18.
  return html`
    <button class="corner closes" title="סגור וחזור לפאנל" aria-label="סגור וחזור לפאנל" @click=${close}>✕</button>
    <main>
      <header>
        <div>
          ${logo(receipt)}
          <p class="business">${business}</p>
          ${receipt.biz_number ? html`<p>${receipt.biz_type === 'licensed' ? 'עוסק מורשה' : 'עוסק פטור'} · <bdi dir="ltr">${receipt.biz_number}</bdi></p>` : nothing}
          ${receipt.biz_address ? html`<p><bdi>${receipt.biz_address}</bdi></p>` : nothing}
          ${receipt.biz_phone ? html`<p><bdi dir="ltr">${receipt.biz_phone}</bdi></p>` : nothing}
          <p><bdi dir="ltr">${receipt.coach_email}</bdi></p>
        </div>
        <div class="number">
          <h1>קבלה${receipt.cancelled_at ? ' — מבוטלת' : nothing}</h1>
          <p><bdi dir="ltr">${receipt_number}</bdi></p>
          ${receipt.cancelled_at ? stamp(receipt.cancelled_reason) : nothing}
        </div>
      </header>
      <section class="two">
        <div><h2>שם הלקוח</h2><p class="large"><bdi>${client_name}</bdi></p><p><bdi dir="ltr">${client_email}</bdi></p></div>
        <div><h2>תאריך הנפקה</h2><p class="large">${date(receipt.receipt_date)}</p></div>
      </section>
      <section><h2>תיאור השירות</h2><p class="large"><bdi>${receipt.description}</bdi></p></section>
      <section class="amount">
        ${
          vat
            ? html`
              <p class="line"><span>סכום לפני מע״מ:</span> <b>${amountOn(vat.before)}</b></p>
              <p class="line"><span>מע״מ ${Number(receipt.vat_rate)}%:</span> <b>${amountOn(vat.vat)}</b></p>`
            : nothing
        }
        <p class="sum">${amountOn(amount)}</p>
        <p>סה"כ ששולם${payment_method ? ` — ${payment_method}` : nothing}</p>
        ${receipt.biz_type === 'licensed' ? nothing : html`<p>עוסק פטור — המחיר אינו כולל מע״מ</p>`}
      </section>
      ${notes ? html`<section class="notes">📝 <bdi>${notes}</bdi></section>` : nothing}
      <section class="two">
        <div><h2>שם המאמן / העסק</h2><p><bdi>${receipt.coach_name}</bdi></p></div>
        <div><h2>מספר קבלה</h2><p><bdi dir="ltr">${receipt_number}</bdi></p></div>
      </section>
      <footer>מסמך זה הופק על ידי מערכת Zorvane · ${date(new Date())}</footer>
    </main>
    <nav>
      ${printButton('🖨 הדפס / שמור PDF')}
      <button @click=${(event: MouseEvent) => event.view?.open(shareLink(receipt), '_blank', 'noopener')}>📲 שתף בוואטסאפ</button>
      <button class="closes" @click=${close}>✕ סגור וחזור לפאנל</button>
    </nav>`
}

/** Renders the coach's logo, or the name of the business if there is none. */
const logo = ({ coach_logo_url: address, business_name, coach_name }: Receipt): TemplateResult =>
  isUploadedFile(address)
    ? html`<img src=${address} alt="">`
    : html`<p class="name">${business_name || coach_name || 'ZV'}</p>`

/**
 * Called only when `cancelled_at` is set. The reason is optional: null or an empty string leaves
 * just the heading.
 */
const stamp = (reason: string | null) => html`
  <p class="stamp"><b>✕ קבלה מבוטלת</b>${reason ? html`<br>סיבה: <bdi>${reason}</bdi>` : nothing}</p>`

/** Returns a WhatsApp link; the coach chooses the recipient there. Some apps end a link at an apostrophe. */
const shareLink = (receipt: Receipt): string => chatLink('', sharedText(receipt)).replaceAll("'", '%27')

/**
 * A missing description adds no entry, so it leaves no blank line, whereas the empty string before
 * the signature is there to make one. The signature prefers the coach's name to that of the
 * business, the reverse of the printed page.
 */
const sharedText = (receipt: Receipt): string =>
  [
    `🧾 קבלה ${receipt.receipt_number}`,
    receipt.client_name,
    `סכום: ${amountOn(receipt.amount)}${receipt.payment_method ? ` · ${receipt.payment_method}` : ''}`,
    ...(receipt.description ? [receipt.description] : []),
    `תאריך: ${date(receipt.receipt_date)}`,
    '',
    `— ${receipt.coach_name || receipt.business_name || 'Zorvane'}`,
  ].join('\n')
