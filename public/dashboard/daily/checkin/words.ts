/** The check-in as his coach reads it in a message. */
import { date } from '../../../ui/dates.ts'
import { counted } from '../../../ui/numbers.ts'
import type { Checkin } from './week.ts'

type Told = Pick<
  Checkin,
  'week_date' | 'energy_level' | 'sleep_quality' | 'motivation' | 'adherence' | 'notes' | 'weight'
>

const ratings = ({ energy_level, sleep_quality, motivation, adherence, weight }: Told): string[] => [
  `⚡ אנרגיה: ${energy_level}/10 | 😴 שינה: ${sleep_quality}/10 | 🔥 מוטיבציה: ${motivation}/10 | ✅ עמידה: ${adherence}/10`,
  ...(weight ? [`⚖️ משקל: ${weight} ק״ג`] : []),
]

/** Also tells whether this week's notice stands in the chat. */
export const noticeTitle = ({ week_date }: Pick<Told, 'week_date'>): string =>
  `📋 *צ'ק-אין שבועי — ${date(week_date)}*`

/** In their chat. `photos`: those that stand in the album. */
export const chatNotice = (checkin: Told, photos: number): string =>
  [
    noticeTitle(checkin),
    ...ratings(checkin),
    ...(photos ? [`📸 ${counted(photos, 'תמונה אחת', 'תמונות')} — בתמונות ההתקדמות`] : []),
    ...(checkin.notes ? ['', checkin.notes] : []),
  ].join('\n')

/** For the messaging service, where he is one of many. */
export const sharedText = (checkin: Told, name: string | null): string =>
  [
    `📋 צ'ק-אין שבועי — ${name ?? ''}`,
    ...ratings(checkin),
    ...(checkin.notes ? ['', checkin.notes] : []),
  ].join('\n')
