/** Stands in for the AI that writes to a trainee who has drifted away: suggests one small thing to do this week. */
import type { Kind } from './request.ts'

export const winBack: Kind = {
  of: 'win-back',
  begins: "אתה כותב הודעות צ'אט קצרות בשם מאמן כושר",
  answer({ text }) {
    const [, name = ''] = /^\| הלקוח: (.+)$/m.exec(text) ?? []
    const proposal = text.includes('לא רשם אימון')
      ? 'מה דעתך לחזור בקטן: אימון אחד של 25 דקות השבוע, ואני מכין לך אותו מראש?'
      : 'מה דעתך לחזור בקטן: שקילה אחת מחר בבוקר, ומשם נבנה את השבוע יחד.'
    return `היי ${name.split(' ')[0]}, כבר כמה ימים שלא ראיתי אותך באפליקציה 🙂 ${proposal}`
  },
}
