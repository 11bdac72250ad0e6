/**
 * Stands in for the AI that advises on injuries: names the exercises of the trainee's plan that strain the injured part
 * of the body, and what to do instead.
 */
import type { Kind } from './request.ts'

/** By part of the body: the exercises that strain it, why, and what to do instead. */
const PARTS: readonly (readonly [hurts: RegExp, strain: RegExp, why: string, instead: string])[] = [
  [/כתף|כתפ/, /לחיצ|מקבילים|דיפס|מתח|פולי עליון/, 'עומס על הכתף', 'פרפר במכונה בטווח קצר'],
  [/ברך|ברכ/, /סקוואט|לאנג|קופס|פשיטת ברכ|לחיצת רגל/, 'עומס על הברך בכיפוף', 'היפ טראסט במכונה'],
  [/גב|דיסק|מותנ/, /דדליפט|גוד מורנינג|סקוואט|חתירה/, 'עומס על הגב התחתון', 'כפיפת ברכיים במכונה'],
  [/מרפק|אמה|שורש|פרק/, /לחיצ|פשיטת מרפק|כפיפת מרפק/, 'מתיחה של הגידים', 'פטישים בכבל עם חבל'],
]

export const injuries: Kind = {
  of: 'injuries',
  begins: 'אתה פיזיותרפיסט-ספורט',
  answer({ text }) {
    const [, notes = '', listed = ''] = /פציעות: (.*)\nתרגילים בתוכנית: (.*)$/s.exec(text) ?? []
    const names = listed === 'לא הוגדרה תוכנית' ? [] : listed.split(/, (?![^(]*\))/)
    const avoided = names.flatMap((name) => {
      const part = PARTS.find(([hurts, strain]) => hurts.test(notes) && strain.test(name))
      return part ? { name, why: part[2], instead: part[3] } : []
    })
    const lists = [
      '🚫 להימנע:',
      ...avoided.map(({ name, why }) => `• ${name} — ${why}`),
      '✅ חלופה בטוחה:',
      ...avoided.map(({ name, instead }) => `• במקום ${name}: ${instead}`),
    ]
    return [
      ...(avoided.length ? lists : []),
      '⚠️ להתחיל במשקל קל, ולעצור בכל כאב חד.',
      'זו הנחיה כללית ולא ייעוץ רפואי. כדאי להתייעץ עם רופא או פיזיותרפיסט.',
    ].join('\n')
  },
}
