/**
 * Writes the mail to the owner about a questionnaire: as HTML, and as plain text for the service that sends no HTML.
 */
import { escapeHtml } from '../../domain/escape-html.ts'

/**
 * A missing value is an empty string, and both writers decide by that what to leave out. The texts
 * are a visitor's and not escaped. `proof` and `pdf` are filled in after the files are stored, so
 * write the notices after that.
 */
export interface Questionnaire {
  name: string
  phone: string
  email: string
  /** As the visitor saw it when choosing. */
  plan: string
  /** The payment's reference number. */
  reference: string
  /**
   * In the order of the form. The questions come from the request too, so they need escaping just
   * like the answers.
   */
  answers: readonly (readonly [question: string, answer: string])[]
  /** Links. Empty if no file was sent. */
  proof: string
  pdf: string
}

/**
 * Also appears when a picture was sent but refused or could not be stored, since `proof` is empty
 * then too. The HTML mail inserts it without escaping, so keep markup characters out of it.
 */
const NO_PROOF = '📲 לא צורף צילום — המתאמן נתבקש לשלוח בוואטסאפ. אמת מול האסמכתא.'

/**
 * Nothing is escaped here, because this text is not read as HTML.
 */
export function plainNotice(form: Questionnaire): string {
  const { name, phone, email, plan, reference, answers, proof, pdf } = form
  // A missing plan, reference, phone or address yields an empty string, which the filter drops so
  // that no blank line remains. The lines about the proof and the PDF have a text for either case,
  // and an unanswered question keeps its line with a dash.
  return [
    `שאלון קליטה חדש — ${name}`,
    '⏳ ממתין לאימות תשלום — לאשר בפאנל לפני תחילת העבודה',
    plan && `מסלול: ${plan}`,
    reference && `אסמכתא: ${reference}`,
    proof ? `🧾 אישור התשלום: ${proof}` : NO_PROOF,
    phone && `טלפון: ${phone}`,
    email && `אימייל: ${email}`,
    ...answers.map(([question, answer]) => `• ${question}\n  ${answer || '—'}`),
    pdf ? `📄 השאלון כ-PDF: ${pdf}` : '(PDF לא נוצר)',
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * Uses only tables and inline styles, for mail programs. The background is light, because many of them spoil a dark
 * one.
 */
export function drawnNotice(form: Questionnaire): string {
  // Each value from the form must pass through `escapeHtml`, links in attributes included. `chips`
  // and `row` do this for the values they are given, so pass them raw text: escaping twice would
  // show the entities to the owner.
  const { name, phone, email, plan, reference, answers, proof, pdf } = form
  return `<!doctype html>
<html lang="he" dir="rtl">
<head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>שאלון קליטה חדש</title></head>
<body style="margin:0;padding:0;background:#f3f1ee;color:#1a1a1a;font-family:Arial,sans-serif">
<table role="presentation" dir="rtl" width="100%" cellpadding="0" cellspacing="0" style="background:#f3f1ee"><tr><td align="center" style="padding:20px 10px">
<table role="presentation" dir="rtl" width="620" cellpadding="0" cellspacing="0" style="width:620px;max-width:100%;background:#ffffff;text-align:right">
<tr><td style="padding:24px;background:#111111">
  <div dir="ltr" style="text-align:right;font-size:24px;font-weight:bold;letter-spacing:3px;color:#ffffff">ZOR<span style="color:#FF6B00">VANE</span></div>
  <div style="padding-top:6px;font-size:15px;color:#d0d0d0">שאלון קליטה חדש</div>
</td></tr>
<tr><td style="padding:24px 24px 8px">
  <div style="font-size:26px;font-weight:bold">${escapeHtml(name)}</div>
  ${chips([
    ['טלפון', phone],
    ['אימייל', email],
  ])}
  ${chips([
    ['מסלול', plan],
    ['אסמכתא', reference],
  ])}
</td></tr>
<tr><td style="padding:8px 24px"><table role="presentation" width="100%" cellpadding="0" cellspacing="0"><tr><td style="padding:16px;background:#fff3e8;border-right:4px solid #FF6B00;font-size:15px;line-height:1.6">
  <b>⏳ ממתין לאימות תשלום</b><br>
  ${proof ? `אישור התשלום צורף — <a href="${escapeHtml(proof)}" style="color:#b34700">פתח את הצילום</a>` : NO_PROOF}<br>
  לאשר בפאנל לפני תחילת העבודה.
</td></tr></table></td></tr>
<tr><td style="padding:16px 24px">
  <div style="padding-bottom:8px;font-size:18px;font-weight:bold">התשובות</div>
  <table width="100%" cellpadding="0" cellspacing="0" style="border-collapse:collapse">${answers.map(row).join('')}
  </table>
</td></tr>
<tr><td style="padding:8px 24px 24px;font-size:14px">
  ${
    pdf
      ? `<a href="${escapeHtml(pdf)}" style="display:inline-block;padding:14px 24px;background:#FF6B00;color:#111111;font-size:16px;font-weight:bold;text-decoration:none">📄 השאלון כ-PDF</a>`
      : 'לא צורף PDF — אפשר להפיק אותו מהפאנל בכפתור &quot;הצג והדפס&quot;.'
  }
</td></tr>
<tr><td style="padding:16px 24px;border-top:1px solid #e5e2de;font-size:12px;color:#6b6b6b">הודעה אוטומטית ממערכת Zorvane</td></tr>
</table>
</td></tr></table>
</body>
</html>`
}

/**
 * Draws the known facts side by side. Without any it returns nothing, so no empty table leaves a
 * gap. Only the values are escaped: the names must be fixed labels.
 */
function chips(facts: readonly (readonly [name: string, value: string])[]): string {
  const known = facts.filter(([, value]) => value)
  if (!known.length) return ''
  // The white left border is the gap between two cells on the white page. `bdi` keeps a phone
  // number or mail address from being reordered by the Hebrew text around it.
  const cells = known.map(
    ([name, value]) =>
      `<td style="padding:8px 12px;background:#f3f1ee;border-left:8px solid #ffffff;font-size:14px"><span style="color:#6b6b6b">${name}</span><br><b><bdi>${escapeHtml(value)}</bdi></b></td>`,
  )
  return `<table role="presentation" cellpadding="0" cellspacing="0" style="margin-top:10px"><tr>${cells.join('')}</tr></table>`
}

/**
 * `map` passes the index, so the first question gets number 1. `pre-line` keeps the line breaks
 * that a visitor typed in an answer.
 */
const row = ([question, answer]: readonly [string, string], index: number): string => `
  <tr>
    <td width="42%" valign="top" style="width:42%;padding:10px 0 10px 12px;border-top:1px solid #e5e2de;font-size:14px;color:#6b6b6b">${index + 1}. ${escapeHtml(question)}</td>
    <td valign="top" style="padding:10px 0;border-top:1px solid #e5e2de;font-size:15px;font-weight:bold;white-space:pre-line">${escapeHtml(answer) || '—'}</td>
  </tr>`
