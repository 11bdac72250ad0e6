/** The texts of the messages that tell the coach about a check-in. */
import { counted } from '../../../../domain/numbers.ts'
import { date } from '../../../ui/dates.ts'
import type { Today } from '../../state.ts'
import { draftOf, filledIn } from './draft.ts'
import type { Checkin } from './week.ts'

type SentCheckin = Pick<Checkin, keyof ReturnType<typeof filledIn>>

const ratings = ({ energy_level, sleep_quality, motivation, adherence, weight }: SentCheckin): string[] => [
  `⚡ אנרגיה: ${energy_level}/10 | 😴 שינה: ${sleep_quality}/10 | 🔥 מוטיבציה: ${motivation}/10 | ✅ עמידה: ${adherence}/10`,
  ...(weight ? [`⚖️ משקל: ${weight} ק״ג`] : []),
]

/** For the app's chat. `photos`: how many are in the album. */
export const chatNotice = (checkin: SentCheckin, photos: number): string =>
  [
    `📋 צ'ק-אין שבועי — ${date(checkin.week_date)}`,
    ...ratings(checkin),
    ...(photos ? [`📸 ${counted(photos, 'תמונה אחת', 'תמונות')} — בתמונות ההתקדמות`] : []),
    ...(checkin.notes ? ['', checkin.notes] : []),
  ].join('\n')

/** For WhatsApp, where the coach needs the trainee's name. */
export const sharedText = (checkin: SentCheckin, name: string | null): string =>
  [
    `📋 צ'ק-אין שבועי — ${name ?? ''}`,
    ...ratings(checkin),
    ...(checkin.notes ? ['', checkin.notes] : []),
  ].join('\n')

/** Returns the message for the chat, or null if nothing was typed that the sent check-in lacks. */
export function unsentWords(today: Today, sent: Checkin): string | null {
  const draft = draftOf(today)
  const words = chatNotice(filledIn(draft), 0)
  return draft.week && words !== chatNotice(sent, 0) ? words : null
}
