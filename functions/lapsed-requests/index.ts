/**
 * Every morning, mails people whose request for a self-serve track nobody has answered in time. The request has lapsed, and
 * otherwise they would go on waiting. Each request is told of once.
 */
import { letter } from '../../domain/letter.ts'
import type { ServerFunction } from '../function.ts'
import { read } from '../jobs/read.ts'
import { tellOnce } from '../jobs/tell-once.ts'

/** Anybody can ask in strangers' names, so no run mails more people than this. The others are mailed on the next mornings. */
const MOST = 20

export default {
  admits: 'scheduler',
  async answer(call) {
    const { siteUrl } = call.settings
    const html = letter({
      happened: 'ביקשת מסלול עצמאי ב-',
      siteUrl,
      next: 'לא ענינו לך בתוך שלושה ימי עסקים, ולכן הבקשה פגה. היכנס לחשבון, ואז בקש שוב.',
      button: 'לבקשה חדשה',
      link: `${siteUrl}/login/?join#link`,
      smallPrint: 'בדף הכניסה מבקשים קישור עם המייל הזה. לא ביקשת להצטרף? אפשר להתעלם.',
    })
    let told = 0
    const failures: string[] = []
    for (const { email, pending_since } of await read(call.sb.rpc('lapsed_requests'))) {
      if (told === MOST) break
      const mail = async () => {
        const sent = await call.outside.mail({
          to: email!,
          subject: 'הבקשה שלך למסלול העצמאי פגה',
          html,
        })
        if (!sent.ok) throw new Error(`HTTP ${sent.status}`)
      }
      await tellOnce(call, { email: email!, lapse_told: null }, 'lapse_told', pending_since!, mail).then(
        (done) => {
          if (done !== null) told += 1
        },
        (error: Error) => failures.push(`${email}: ${error.message}`),
      )
    }
    const summary = `ok — told ${told}`
    if (!failures.length) return summary
    const problem = `${summary}; not told: ${failures.join('; ')}`
    if (told < MOST) throw new Error(problem)
    console.error('[lapsed-requests]', problem) // after an error, the scheduler would run it again and mail more people
    return summary
  },
} satisfies ServerFunction
