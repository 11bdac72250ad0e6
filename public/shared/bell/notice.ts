/** What each kind of the coach's notifications says, and where it leads. */
import { html, nothing } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { localPart } from '../../../domain/address.ts'
import { numberOf as count, textOf as text } from '../../../domain/json.ts'
import { counted } from '../../../domain/numbers.ts'
import { internationalPhone } from '../../../domain/phone.ts'
import { date, longDate, time } from '../../ui/dates.ts'
import { inShekels } from '../../ui/numbers.ts'

export type Notice = Readonly<Tables['coach_notifications']['row']>

/** Details of a notification. Trainees' apps write them too, so any field may be missing or have the wrong type. */
type Data = Readonly<Record<string, unknown>>
export const dataOf = ({ data }: Pick<Notice, 'data'>): Data => (data ?? {}) as Data

const nameOf = ({ client_name, client_email }: Notice): string =>
  client_name || localPart(client_email ?? '') || 'ללא שם'

/** What a press on a notification opens. */
export type Place =
  | 'activity'
  | 'chat'
  | 'churn'
  | 'class'
  | 'debts'
  | 'declaration'
  | 'leads'
  | 'package'
  | 'profile'
  | 'workouts'

interface Words {
  title: unknown
  lines: readonly unknown[]
  place?: Place
  /** It still waits for the coach. Its colour sets it apart from mere news. */
  asks?: 'bad' | 'warn'
}

const kinds: Record<string, (name: string, data: Data, notice: Notice) => Words> = {
  churn_risk: (name, { score, reasons, is_waiting }) => ({
    title: `🚨 ${name} — סיכון נטישה ${count(score)}%`,
    lines: [list(reasons).map(text).filter(Boolean).join(' · ')],
    place: 'churn',
    asks: is_waiting ? 'bad' : undefined,
  }),

  payment_claim: (name, { amount, method, note, is_waiting }) => ({
    title: name,
    lines: [
      `💰 דיווח על תשלום ${inShekels(count(amount))} (${text(method)}) — ${is_waiting ? '⏳ לאישור' : '✓ טופל'}`,
      text(note),
    ],
    place: 'debts',
    asks: is_waiting ? 'warn' : undefined,
  }),

  new_lead: (name, { phone, note, is_waiting }) => ({
    title: `🎯 ${name} — פנייה חדשה`,
    lines: [text(note), phoneLink(text(phone))],
    place: 'leads',
    asks: is_waiting ? 'warn' : undefined,
  }),

  /** The automatic reply left these questions to the coach. */
  question: (name, { text: question }) => ({ title: name, lines: [`💬 ${text(question)}`], place: 'chat' }),

  urgent_question: (name, { text: question, is_waiting }) => ({
    title: `🚨 דחוף — ${name}`,
    lines: [text(question)],
    place: 'chat',
    asks: is_waiting ? 'bad' : undefined,
  }),

  /** About money or what doctors said. Nobody is in danger. */
  concern: (name, { text: question, is_waiting }) => ({
    title: `⚠️ חשוב — ${name}`,
    lines: [text(question)],
    place: 'chat',
    asks: is_waiting ? 'warn' : undefined,
  }),

  health_declaration: (name, { yes }) => ({
    title: name,
    lines: ['📝 תשובות "כן" בהצהרת הבריאות:', ...list(yes).map(text)],
    place: 'declaration',
  }),

  /** Their coaching was over, and the platform's owner has approved a self-serve track. Leads to what they still owe. */
  left_for_track: (name) => ({
    title: name,
    lines: ['⚡ עבר למסלול העצמאי אחרי שהליווי הסתיים, והוא כבר לא ברשימה שלך'],
    place: 'debts',
  }),

  /** The rows of the trainee are gone, so it leads nowhere. */
  account_deleted: (name, data) => ({ title: name, lines: deletionLines(data) }),

  renewal_due: (name, data) => ({
    title: name,
    lines: [renewal(data)],
    place: data.reason === 'low_card' ? 'package' : 'profile',
  }),

  /** A coach who was approved to teach a studio's class has withdrawn. It waits until the class has a coach again. */
  teacher_withdrew: (name, { class: title, slot_start, is_waiting }) => ({
    title: `🙋 ${name} לא ילמד את השיעור`,
    lines: [
      html`<bdi>${text(title)}</bdi>${when(text(slot_start))}`,
      is_waiting ? '⚠️ לשיעור אין עכשיו מאמן' : '',
    ],
    place: 'class',
    asks: is_waiting ? 'warn' : undefined,
  }),

  coach_activity_alert: (name, { label, event }, { client_email }) => ({
    title: `🛡 ${name} — ${text(label) || text(event)}`,
    lines: [html`<bdi dir="ltr">${client_email}</bdi>`],
    place: 'activity',
  }),

  /** A finished workout has no kind. */
  '': (name, data) => {
    const records = list(data.prs).map((record) => text((record as Data | null)?.exercise))
    const day = text(data.day_name) || 'אימון'
    return {
      title: name,
      lines: [
        html`🏋️ <bdi>${day}</bdi> · ⏱ ${count(data.duration_min)} דק׳${pace(data)} · <span class="pace">${counted(count(data.exercises_count), 'תרגיל אחד', 'תרגילים')}</span>`,
        records.length ? `🏆 ${records.join(' · ')}` : '',
      ],
      place: 'workouts',
    }
  },
}

export const wordsOf = (notice: Notice): Words => {
  const data = dataOf(notice)
  const kind = text(data.kind)
  const name = nameOf(notice)
  // This page was opened before the kind existed.
  if (!Object.hasOwn(kinds, kind))
    return { title: name, lines: ['🔔 התראה חדשה. רענן את הדף כדי לראות אותה'] }
  const words = kinds[kind]!(name, data, notice)
  return { ...words, lines: words.lines.filter(Boolean) }
}

function pace({ est_min, pace_ok, over_min }: Data): unknown {
  if (est_min == null) return nothing
  return pace_ok
    ? html` <span class="pace tone good">(בזמן ✓ מתוך ${count(est_min)})</span>`
    : html` <span class="pace tone bad">(איטי ב-${count(over_min)} דק׳ מתוך ${count(est_min)})</span>`
}

/** Names days by their date: "tomorrow" would be wrong on the next day. */
function renewal({ reason, coaching_end, is_paid, sessions_remaining }: Data): string {
  const end = /^\d{4}-\d\d-\d\d/.test(text(coaching_end)) ? ` ב-${date(text(coaching_end).slice(0, 10))}` : ''
  if (reason === 'low_card') {
    const left = count(sessions_remaining)
    if (left <= 0) return '🎫 הכרטיסייה נגמרה — הזמן לחדש'
    return left === 1 ? '🎫 נשאר אימון אחד בכרטיסייה' : `🎫 נשארו ${left} אימונים בכרטיסייה`
  }
  if (reason === 'period_ended')
    return `🔴 תקופת הליווי הסתיימה${end}${is_paid ? ' — החודש הבא כבר שולם, אפשר לחדש' : ''}`
  return `⏳ הליווי מסתיים${end || ' בקרוב'}`
}

const when = (moment: string): string =>
  Number.isNaN(Date.parse(moment)) ? '' : ` · ${longDate(moment)}, ${time(moment)}`

/** Says who deleted a trainee's account, and how much the trainee still owed. */
export const deletionLines = ({ by, open }: Data): string[] => [
  by === 'owner' ? '🗑 מנהל המערכת מחק את החשבון של המתאמן' : '🗑 המתאמן מחק את החשבון שלו',
  count(open) > 0 ? `💰 נשאר פתוח: ${inShekels(count(open))}` : '',
]

function phoneLink(phone: string): unknown {
  const number = internationalPhone(phone)
  return number && html`<a href=${`tel:+${number}`}><bdi dir="ltr">${phone}</bdi></a>`
}

const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
