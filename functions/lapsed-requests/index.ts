/**
 * Every morning, mails people whose request for a self-serve track nobody has answered in time. The request has lapsed, and
 * otherwise they would go on waiting. Each request is told of once.
 */
import { addDays } from '../../domain/calendar.ts'
import { israelToday } from '../../domain/israel-day.ts'
import { letter } from '../../domain/letter.ts'
import { hasLapsed } from '../../domain/self-serve.ts'
import type { ServerFunction } from '../function.ts'
import { read } from '../jobs/read.ts'
import { tellOnce } from '../jobs/tell-once.ts'

/** Older requests are not news any more, for example after an upgrade. */
const DAYS = 14

export default {
  admits: 'scheduler',
  async answer(call) {
    const { siteUrl, adminEmail } = call.settings
    const { ymd } = israelToday()
    const asked = await read(
      call.sb
        .from('clients')
        .select('email,coach_email,client_type,coaching_end,freelancer_status,pending_since,lapse_told')
        .in('freelancer_status', ['pending', 'expired'])
        .gte('pending_since', addDays(ymd, -DAYS))
        .order('email'),
    )
    // Trainees' rows still name coaches who were removed.
    const named = [...new Set(asked.map(({ coach_email }) => coach_email ?? ''))]
    const rows = await read(call.sb.from('coaches').select('email').in('email', named))
    const coaches = new Set([adminEmail, ...rows.map(({ email }) => email)])
    /** True for somebody who has renewed with their coach since. They needn't ask again, and can't. */
    const isCoached = ({ coach_email, client_type, coaching_end }: (typeof asked)[number]) =>
      client_type !== 'freelancer' &&
      coaches.has(coach_email ?? '') &&
      (client_type === 'studio' || coaching_end > ymd)
    const html = letter({
      happened: 'ביקשת מסלול עצמאי ב-',
      siteUrl,
      next: 'לא ענינו לך בתוך שלושה ימי עסקים, ולכן הבקשה פגה. אפשר לבקש שוב.',
      button: 'לבקשה חדשה',
      link: `${siteUrl}/login/#link`,
      smallPrint: 'בדף הכניסה מבקשים קישור עם המייל הזה. לא ביקשת להצטרף? אפשר להתעלם.',
    })
    let told = 0
    const failures: string[] = []
    for (const person of asked) {
      const since = person.pending_since!
      if (!hasLapsed(person) || person.lapse_told === since || isCoached(person)) continue
      const mail = async () => {
        const sent = await call.outside.mail({
          to: person.email,
          subject: 'הבקשה שלך למסלול העצמאי פגה',
          html,
        })
        if (!sent.ok) throw new Error(`HTTP ${sent.status}`)
      }
      await tellOnce(call, person, 'lapse_told', since, mail).then(
        (done) => {
          if (done !== null) told += 1
        },
        (error: Error) => failures.push(`${person.email}: ${error.message}`),
      )
    }
    const summary = `ok — told ${told}`
    if (failures.length) throw new Error(`${summary}; not told: ${failures.join('; ')}`)
    return summary
  },
} satisfies ServerFunction
