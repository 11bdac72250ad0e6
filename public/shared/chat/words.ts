/** The chat's messages about files, voice notes and errors, in one version for coaches and one for trainees. */
import { tell } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'

export interface Words {
  /** Shows why something can't be done. */
  stop(text: string): unknown
  tooLarge(megabytes: string, isVideo: boolean): string
  held(name: string): string
  uploading(megabytes: string): string
  refused(why: string): string
  offline: string
  /** The server didn't store the message. */
  notSent(why: string): string
  noRecorder: string
  noMicrophone: string
}

export const coachWords: Words = {
  stop: (text) => toast(text, 'err'),
  tooLarge: (size) => `הקובץ גדול מדי (${size}) — מקסימום 50MB`,
  held: (name) => `📎 ${name} — הוסף הודעה ושלח`,
  uploading: (size) => `מעלה ${size}...`,
  refused: (why) => `העלאת הקובץ נכשלה: ${why}`,
  offline: 'העלאת הקובץ נכשלה — בדוק חיבור',
  notSent: (why) => `שגיאה: ${why}`,
  noRecorder: 'הקלטה לא נתמכת',
  noMicrophone: 'צריך אישור מיקרופון',
}

export const traineeWords: Words = {
  stop: (text) => tell(text),
  tooLarge: (size, isVideo) =>
    `הקובץ גדול מדי (${size}) — מקסימום 50MB.${isVideo ? ' צלם סרטון קצר יותר.' : ''}`,
  held: (name) => `📎 ${name} (הוסף הודעה)`,
  uploading: (size) => `מעלה ${size} — רגע...`,
  refused: (why) => `שליחת הקובץ נכשלה: ${why || 'נסה שוב'}`,
  offline: 'שליחת הקובץ נכשלה — בדוק את החיבור ונסה שוב',
  notSent: () => 'ההודעה לא נשלחה — נסה שוב',
  noRecorder: 'הקלטת קול לא נתמכת במכשיר הזה',
  noMicrophone: 'צריך אישור גישה למיקרופון כדי להקליט',
}
