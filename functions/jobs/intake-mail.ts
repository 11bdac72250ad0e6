/** Mails the platform's owner about questionnaires. */
import type { Call } from '../function.ts'

/** Time between two mails about several questionnaires, in ms. */
export const APART = 10 * 60_000

export interface Told {
  mail_sent: boolean
  mail_via?: 'resend' | 'web3forms'
  mail_error?: string
}

interface Mail {
  subject: string
  html: string
  /** For the service that sends no HTML. */
  plainSubject: string
  message: string
}

/** If the mail service fails or has no key, tries the service that mails form data. */
export async function mailOwner({ outside, settings }: Call, mail: Mail): Promise<Told> {
  const { to, from } = settings.intake
  const failures: string[] = []
  if (outside.has('mail')) {
    const { subject, html } = mail
    const failure = await failureOf(() => outside.mail({ to, from, subject, html }))
    if (!failure) return { mail_sent: true, mail_via: 'resend' }
    failures.push(`resend${failure}`)
  }
  if (outside.has('formMail')) {
    const failure = await failureOf(() =>
      outside.formMail({
        subject: mail.plainSubject,
        from_name: 'Zorvane — שאלון קליטה',
        email: to,
        message: mail.message,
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
