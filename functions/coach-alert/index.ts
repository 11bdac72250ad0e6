/**
 * Reports unusual activity that a coach's panel noticed: logs it, and notifies the platform's owner in the panel and by
 * push. The coach's name and role come from the token and the database, because a request body could name anybody.
 */
import { FunctionError, type ServerFunction, text } from '../function.ts'
import { isApproved } from '../jobs/coaches.ts'
import { startOf } from '../jobs/names.ts'
import { pushNotice } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'

const LABELS: Readonly<Record<string, string>> = {
  rapid_access: 'גישה מהירה להרבה לקוחות (חשד לגרידה)',
  devtools: 'פתח כלי מפתחים (DevTools)',
  export: 'ייצוא/הורדת מידע',
  mass_copy: 'העתקה מרובה',
}
/** Replaces every event without a label: texts made up by a caller would each ring the owner's phone. */
const OTHER = { event: 'alert', label: 'פעילות חריגה בפאנל' }

export default {
  admits: 'signed-in',
  async answer(call) {
    const { caller, sb, settings, request, bodyOrEmpty: body } = call
    if (caller === settings.adminEmail) return { ok: true, skipped: 'admin' }
    const row = await read(sb.from('coaches').select('role').eq('email', caller).maybeOne())
    if (!isApproved(row)) throw new FunctionError(403, 'הפעולה פתוחה למאמנים בלבד')
    const sent = text(body.event)
    const { event, label } = Object.hasOwn(LABELS, sent) ? { event: sent, label: LABELS[sent]! } : OTHER
    const coach = await read(
      sb.rpc('raise_activity_alert', {
        p_coach: caller,
        p_event: event,
        p_label: label,
        p_meta: typeof body.meta === 'object' && body.meta !== null ? body.meta : {},
        p_session: startOf(text(body.session_id), 60),
        p_ua: startOf(request.headers.get('user-agent') ?? '', 200),
      }),
    )
    // The same event of one coach notifies the owner once in ten minutes.
    if (coach) {
      const notice = { title: `🛡️ התראת פעילות — ${coach}`, englishTitle: 'Activity alert', body: label }
      await pushNotice(call, [settings.adminEmail], notice).catch(() => {}) // the owner's panel shows it anyway
    }
    return { ok: true }
  },
} satisfies ServerFunction
