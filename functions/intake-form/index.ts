/**
 * Stores a questionnaire from the public site. It then waits for somebody to check the payment. The attached files and
 * the mail to the owner are extras: if they fail, the answer says so, and the questionnaire is still stored.
 */
import { isAddress, storedAddress } from '../../domain/address.ts'
import { recordIn, textOf } from '../../domain/json.ts'
import { isWholeNumber } from '../../domain/phone.ts'
import { fileStamp } from '../../domain/storage-folder.ts'
import { type Call, dataOf, FunctionError, type ServerFunction, text } from '../function.ts'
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
    const name = text(body.full_name)
    if (!name) throw new FunctionError(400, 'שם מלא הוא שדה חובה')
    const answers = recordIn(body.answers)
    if (Buffer.byteLength(JSON.stringify(answers)) > LONGEST_ANSWERS)
      throw new FunctionError(413, 'התשובות ארוכות מדי')
    const form: Questionnaire = {
      name,
      phone: text(body.phone),
      email: storedAddress(text(body.email)),
      plan: text(body.plan_label),
      reference: text(body.payment_ref),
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
      ...(await tell(call, form)),
      pdf_client_error: body.pdf_client_error || undefined,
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

interface Told {
  mail_sent: boolean
  mail_via?: 'resend' | 'web3forms'
  mail_error?: string
}

/** Mails the owner. If the mail service fails or has no key, tries the service that mails form data. */
async function tell({ outside, settings }: Call, form: Questionnaire): Promise<Told> {
  const { to, from } = settings.intake
  const failures: string[] = []
  if (outside.has('mail')) {
    const subject = `📋 שאלון קליטה (ממתין לאימות) — ${form.name}`
    const failure = await failureOf(() => outside.mail({ to, from, subject, html: drawnNotice(form) }))
    if (!failure) return { mail_sent: true, mail_via: 'resend' }
    failures.push(`resend${failure}`)
  }
  if (outside.has('formMail')) {
    const failure = await failureOf(() =>
      outside.formMail({
        subject: `📋 שאלון קליטה (ממתין לאימות תשלום) — ${form.name}`,
        from_name: 'Zorvane — שאלון קליטה',
        email: to,
        message: plainNotice(form),
      }),
    )
    if (!failure) return { mail_sent: true, mail_via: 'web3forms', mail_error: failures[0] }
    failures.push(`web3forms${failure}`)
  }
  return { mail_sent: false, mail_error: failures.join(' · ') || 'מפתח שירות המייל אינו מוגדר' }
}

/** Returns null if the service accepted the mail. */
async function failureOf(send: () => Promise<Response>): Promise<string | null> {
  try {
    const answer = await send()
    return answer.ok ? null : ` ${answer.status}: ${(await answer.text()).slice(0, 200)}`
  } catch (error) {
    return `: ${(error as Error).message}`
  }
}
