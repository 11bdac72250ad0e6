/**
 * Stores a questionnaire from the public site. It then waits for somebody to check the payment. The attached files and
 * the mail to the owner are extras: if they fail, the answer says so, and the questionnaire is still stored.
 */
import { isAddress, storedAddress } from '../../domain/address.ts'
import { recordIn, textOf } from '../../domain/json.ts'
import { isWholeNumber } from '../../domain/phone.ts'
import { fileStamp } from '../../domain/storage-folder.ts'
import { type Call, dataOf, FunctionError, type ServerFunction, text, visitorText } from '../function.ts'
import { APART, mailOwner, type Told } from '../jobs/intake-mail.ts'
import { pdfIn, pictureIn } from './file.ts'
import { drawnNotice, plainNotice, type Questionnaire } from './notice.ts'

export default {
  admits: 'everyone',
  perHour: 100, // a mobile carrier puts hundreds of phones behind one address
  /** A camera photo and a PDF. */
  megabytes: 12,
  async answer(call) {
    const { sb, request } = call
    if (request.method !== 'POST') throw new FunctionError(405, 'method')
    const { body } = call
    const name = visitorText(body.full_name)
    if (!name) throw new FunctionError(400, 'שם מלא הוא שדה חובה')
    const answers = recordIn(body.answers)
    if (Buffer.byteLength(JSON.stringify(answers)) > LONGEST_ANSWERS)
      throw new FunctionError(413, 'התשובות ארוכות מדי')
    const form: Questionnaire = {
      name,
      phone: visitorText(body.phone),
      email: storedAddress(visitorText(body.email, 254)),
      plan: visitorText(body.plan_label),
      reference: visitorText(body.payment_ref),
      answers: Object.entries(answers).map(([question, answer]) => [question, textOf(answer).trim()]),
      proof: '',
      pdf: '',
    }
    // People who have paid must get through. But with a mistyped number and no mail address, nobody could reach them.
    if (form.phone && !isWholeNumber(form.phone) && !isAddress(form.email))
      throw new FunctionError(400, 'מספר טלפון לא תקין')
    const { id } = await dataOf(
      sb
        .from('intake_forms')
        .insert({
          full_name: name,
          phone: form.phone || null,
          email: form.email || null,
          answers,
          plan_label: form.plan || null,
          payment_ref: form.reference || null,
          payment_amount: amountIn(form.plan),
          payment_status: 'pending',
        })
        .returning('id')
        .one(),
    )

    const keep = keeperOf(call, id)
    form.proof = await keep('payment_proof_url', () => pictureIn(text(body.proof_base64))).catch(() => '')
    let pdfError: string | undefined
    form.pdf = await keep('pdf_url', () => pdfIn(text(body.pdf_base64))).catch((error: Error) => {
      pdfError = error.message
      return ''
    })
    return {
      ok: true,
      id,
      pdf_url: form.pdf,
      pdf_error: pdfError,
      ...(await tell(call, form, id)),
      pdf_client_error: visitorText(body.pdf_client_error) || undefined,
    }
  },
} satisfies ServerFunction

/** The limit for all answers together, in bytes. The column holds little more; even long answers take a quarter. */
const LONGEST_ANSWERS = 95_000

/** The database refuses amounts from here on. */
const TOO_MUCH = 10_000_000

/** "ליווי 3 חודשים — 1,499.90 ₪" → 1499.9. Plan names are short, so the rest of a long text is ignored. */
export function amountIn(plan: string): number | null {
  const [, digits] = /(\d[\d,]*(?:\.\d+)?)\s*₪/.exec(plan.slice(0, 300)) ?? []
  const amount = digits ? Math.round(Number(digits.replaceAll(',', '')) * 100) / 100 : TOO_MUCH
  return amount < TOO_MUCH ? amount : null
}

/**
 * The returned function stores a file and its link in the questionnaire's row. It returns the link, or '' without a
 * file.
 */
const keeperOf =
  ({ sb }: Call, id: number) =>
  async (column: 'payment_proof_url' | 'pdf_url', read: () => ReturnType<typeof pictureIn>) => {
    const file = read()
    if (!file) return ''
    const name = column === 'pdf_url' ? `${id}` : `proof_${id}`
    const path = `intake/${name}_${fileStamp()}.${file.ending}`
    const bucket = sb.storage('client-files')
    await dataOf(bucket.upload(path, file.bytes, { contentType: file.type, overwrite: true }))
    const link = bucket.publicLink(path)
    await dataOf(
      sb
        .from('intake_forms')
        .update({ [column]: link })
        .eq('id', id),
    )
    return link
  }

/** How many questionnaires get a mail of their own within `APART`. The others wait for a common one (`intake-mail`). */
const MAILED_ALONE = 5

/** Mails the owner, unless many questionnaires come at once: anybody can send them, and one network a hundred in a second. */
async function tell(call: Call, form: Questionnaire, id: number): Promise<Told> {
  const { sb } = call
  const since = new Date(Date.now() - APART).toISOString()
  const recent = await dataOf(
    sb
      .from('intake_forms')
      .select('id')
      .gte('created_at', since)
      .limit(MAILED_ALONE + 1),
  )
  if (recent.length > MAILED_ALONE) {
    await dataOf(sb.from('intake_forms').update({ mail_waits: true }).eq('id', id))
    return { mail_sent: false, mail_error: 'הגיעו הרבה שאלונים יחד. ההודעה עליהם תישלח בעוד כמה דקות' }
  }
  return mailOwner(call, {
    subject: `📋 שאלון קליטה (ממתין לאימות) — ${form.name}`,
    html: drawnNotice(form),
    plainSubject: `📋 שאלון קליטה (ממתין לאימות תשלום) — ${form.name}`,
    message: plainNotice(form),
  })
}
