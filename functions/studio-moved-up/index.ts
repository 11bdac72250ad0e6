/**
 * Every minute, notifies trainees who got a spot from a waiting list, whoever's cancellation freed it. The database
 * writes the chat message together with the booking. This rings the trainee's phone once, and leads to the studio's
 * classes, where they can cancel.
 */
import { studioWhen } from '../../domain/studio/week.ts'
import type { ServerFunction } from '../function.ts'
import { pushNotice } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'
import { withPushMark } from '../jobs/run.ts'

export default {
  admits: 'scheduler',
  async answer(call) {
    const movedUp = await read(call.sb.rpc('claim_moved_up'))
    if (!movedUp.length) return 'ok — nobody moved up'
    let rung = 0
    const failures: string[] = []
    for (const { client_email, slot_start, class: name, pays_at_start } of movedUp) {
      const free = pays_at_start ? ' עד תחילת השיעור, והאימון יישאר בכרטיסייה' : ''
      const notice = {
        title: '🎉 התפנה מקום! שובצת לשיעור',
        body: `${name} · ${studioWhen(slot_start!)}. לא מגיע? אפשר לבטל באפליקציה${free}.`,
        page: 'dashboard/?go=studio',
      }
      await pushNotice(call, [client_email!], notice).then(
        (devices) => {
          rung += devices
        },
        (error: Error) => failures.push(`${client_email}: ${error.message}`),
      )
    }
    const summary = withPushMark(call, `ok — moved up ${movedUp.length}, rung ${rung}`)
    if (failures.length) throw new Error(`${summary}; not rung: ${failures.join('; ')}`)
    return summary
  },
} satisfies ServerFunction
