/**
 * Every minute, mails the platform's owner about questionnaires that came together (`intake-form`), at most once in ten
 * minutes. The list has who sent them; their answers are in the panel.
 */

import { escapeHtml } from '../../domain/escape-html.ts'
import { counted } from '../../domain/numbers.ts'
import type { ServerFunction } from '../function.ts'
import { APART, mailOwner } from '../jobs/intake-mail.ts'
import { read } from '../jobs/read.ts'

export default {
  admits: 'scheduler',
  async answer(call) {
    const { sb } = call
    // Takes the oldest forms first, because the wait below is measured from the first row. Any
    // beyond 1000 keep their mark and come up in a later run.
    const forms = await read(
      sb
        .from('intake_forms')
        .select('id,created_at,full_name,phone,email,plan_label,payment_ref')
        .eq('mail_waits', true)
        .order('created_at')
        .limit(1000),
    )
    if (!forms.length) return 'ok — nothing waits'
    // The oldest form sets the time for all of them. If forms came at 12:00 and 12:04, a run at
    // 12:09 waits, and the one at 12:10 mails both.
    if (Date.parse(forms[0]!.created_at) > Date.now() - APART) return `ok — ${forms.length} wait`

    const count = counted(forms.length, 'שאלון קליטה אחד', 'שאלוני קליטה')
    const subject = `📋 ${count} (לאימות תשלום)`
    const more = 'התשובות והקבצים מחכים בפאנל. יש לאמת את התשלום לפני תחילת העבודה.'
    const lines = forms.map(({ full_name, phone, email, plan_label, payment_ref }) =>
      [full_name, phone, email, plan_label, payment_ref && `אסמכתא ${payment_ref}`]
        .filter(Boolean)
        .join(' · '),
    )
    // Both versions are passed because `mailOwner` picks the service. Only the HTML one is
    // escaped; the other is plain text.
    const told = await mailOwner(call, {
      subject,
      html: `<div dir="rtl" style="font-family:Arial,sans-serif;font-size:15px;line-height:1.6">
        <p><b>${count}</b><br>${more}</p><ol>${lines.map((line) => `<li>${escapeHtml(line)}</li>`).join('')}</ol></div>`,
      plainSubject: subject,
      message: [more, ...lines.map((line) => `• ${line}`)].join('\n'),
    })
    // Throws before the marks are cleared, so these forms still wait at the next run.
    if (!told.mail_sent) throw new Error(`${forms.length} questionnaires not mailed: ${told.mail_error}`)
    const ids = forms.map(({ id }) => id)
    // Clears by id, so a form that arrived during the sending keeps its mark.
    await read(sb.from('intake_forms').update({ mail_waits: false }).in('id', ids))
    return `ok — ${forms.length} mailed together`
  },
} satisfies ServerFunction
