/** Stores a visitor's name and phone as a lead of the brand's coach, and rings the coach's bell. */
import { textOf } from '../../domain/json.ts'
import { isWholeNumber } from '../../domain/phone.ts'
import { dataOf, FunctionError, type ServerFunction, visitorText } from '../function.ts'
import { startOf } from '../jobs/names.ts'

export default {
  admits: 'everyone',
  perHour: 100, // a mobile carrier puts hundreds of phones behind one address
  async answer({ sb, settings, bodyOrEmpty: body }) {
    const coach = settings.brandCoach
    if (!coach) throw new Error('BRAND_COACH is not set: nobody would see this lead')

    const name = visitorText(body.name, 80)
    if ([...name].length < 2) throw new FunctionError(400, 'שם קצר מדי')
    const phone = startOf(
      textOf(body.phone)
        .slice(0, 1000)
        .replace(/[^\d+\- ]/g, '')
        .trim(),
      25,
    )
    if (!isWholeNumber(phone)) throw new FunctionError(400, 'מספר טלפון לא תקין')
    const note = visitorText(body.note, 200)

    const leadPhone = await dataOf(
      sb.rpc('add_web_lead', { p_coach: coach, p_name: name, p_phone: phone, p_note: note }),
    )
    if (!leadPhone) return { ok: true, deduped: true }
    // Ignores failures: without the bell, the coach still finds the lead in their list.
    await sb.from('coach_notifications').insert({
      coach_email: coach,
      client_email: '',
      client_name: name,
      data: { kind: 'new_lead', source: 'chat', phone: leadPhone, note },
    })
    return { ok: true }
  },
} satisfies ServerFunction
