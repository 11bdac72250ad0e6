/**
 * Adds people who filled in the questionnaire because they want the platform's owner as their coach. They wait in the
 * lobby of the owner's coach panel.
 */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { fileStamp } from '../domain/storage-folder.ts'
import { hoursAgo } from './days.ts'
import { upload } from './files.ts'
import { addRows } from './rows.ts'

/**
 * Answers are matched to these by position, and the text itself becomes the key in the stored
 * answers. Moving a question means moving the answer in every prospect, and two equal texts would
 * collapse into one key.
 */
const questions = [
  'מה המטרה שלך לשלושת החודשים הקרובים?',
  'גיל, גובה ומשקל',
  'כמה פעמים בשבוע אפשר להתאמן, ובאילו שעות?',
  'איפה מתאמנים: חדר כושר, בית או בחוץ?',
  'מה הניסיון שלך באימוני כוח?',
  'פציעות, ניתוחים או מגבלות?',
  'מחלות רקע ותרופות קבועות',
  'איך נראה יום אוכל רגיל?',
  'מה לא אוכלים בשום אופן?',
  'כמה שעות שינה בלילה?',
  'מה עצר אותך בפעמים הקודמות?',
]

interface Prospect {
  name: string
  /**
   * Hours since the form came in. The later steps count back from now as well, so their numbers
   * must be smaller: sent 130 hours ago, checked 122, started 100.
   */
  hours: number
  phone?: string
  email?: string
  plan: string
  price: number
  reference?: string
  /** The person sent a picture of the payment with the form. */
  proof?: true
  /** Hours since the payment was checked, the work began, or the money was returned. */
  verified?: number
  /**
   * Sets only the start time of the work. The payment status doesn't depend on it.
   */
  started?: number
  /**
   * Outranks verified when the payment status is chosen.
   */
  refunded?: [hours: number, why: string]
  /**
   * May stop early, and the remaining questions are then absent from the stored form. An empty
   * string keeps its question with an empty answer. More answers than questions would end up under
   * the key "undefined".
   */
  answers: string[]
}

/**
 * Listed from newest to oldest. The insert reverses the list, so the oldest form goes in first.
 */
const prospects: Prospect[] = [
  {
    name: 'שחר אלבז',
    hours: 2.4,
    phone: '052-5550401',
    email: 'shahar.elbaz@example.test',
    plan: 'ליווי 3 חודשים',
    price: 2100,
    reference: '48213906',
    proof: true,
    answers: [
      'להוריד 8 קילו ולחזור לרוץ 10 ק״מ בלי להתפרק',
      '37, 176, 91',
      'שלוש. ראשון ושלישי אחרי 20:00, שישי בבוקר',
      'חדר כושר ליד העבודה, בשישי בבית',
      'שנתיים לפני הקורונה, מאז כלום',
      'פריצת דיסק L5 לפני ארבע שנים. היום בלי כאבים',
      'אין',
      'קפה ומאפה בבוקר, צהריים בעבודה, בערב כל מה שנשאר מהילדים',
      'כבד ופטריות',
      'שש, ביום טוב',
      'התחלתי חזק מדי ונפצעתי',
    ],
  },
  {
    name: 'אביגיל סרוסי־מלכה',
    hours: 21,
    phone: '054-5550402',
    plan: 'ליווי חודשי',
    price: 800,
    reference: '7714',
    answers: [
      'להתחזק אחרי לידה שנייה',
      '33, 163, 68',
      'פעמיים, בבקרים כשהקטן בגן',
      'בית. יש לי משקולות של 4 ו־8',
      'פילאטיס',
      'היפרדות בטנית, פיזיותרפיסטית אישרה אימונים',
      'תת־פעילות של בלוטת התריס, אלטרוקסין',
      'אוכלת בעמידה',
      '',
      'חמש, לא ברצף',
      'אף אחד לא התאים לי אימון לזמן שיש לי',
    ],
  },
  {
    name: 'יונתן ברק',
    hours: 52,
    phone: '050-5550403',
    email: 'yonatan.b@example.test',
    plan: 'ליווי חצי שנה',
    price: 3900,
    reference: '48190022',
    verified: 30,
    answers: [
      'מסה. 5 קילו נקיים',
      '24, 184, 72',
      'ארבע־חמש, כל שעה',
      'חדר כושר',
      'שלוש שנים, תקוע שנה',
      'אין',
      'אין',
      'ארבע ארוחות, לא סופר',
      'דגים',
      'שבע',
      'לא יודע כמה לאכול',
    ],
  },
  {
    name: 'רחל טננבאום',
    hours: 130,
    phone: '053-5550404',
    plan: 'ליווי 3 חודשים',
    price: 2100,
    verified: 122,
    started: 100,
    answers: ['לשמור על עצמות חזקות', '61, 158, 63', 'פעמיים', 'בית'],
  },
  {
    name: 'ניר עזרא',
    hours: 260,
    phone: '058-5550405',
    plan: 'ליווי חודשי',
    price: 800,
    reference: '3302',
    refunded: [240, 'עובר לחו״ל לשנה'],
    answers: ['לרדת במשקל', '29, 180, 95'],
  },
]

/**
 * Creates the owner's coach row from the address in the settings, stores the payment picture, and
 * then adds the forms, which need the picture's link.
 */
export async function questionnaires(sql: Sql, settings: Settings) {
  const owner = { email: settings.adminEmail, name: 'איתמר צור', role: 'admin', phone: '052-5550100' }
  // 24,000 hours put the owner's start 1000 days back, long before the oldest form.
  await sql`insert into coaches ${sql({ ...owner, created_at: hoursAgo(24_000) })}`

  const proof = await addProof(sql, settings)
  // addRows takes its columns from the first row, here the last prospect because of the reversal.
  // He has no email, yet the column is still listed, since the key is present with an undefined
  // value. JSON then drops that value and the database reads null. Keep writing out every key for
  // this reason. The hours are tested for truth, so a 0 would count as missing: verified: 0 would
  // leave the payment pending. A price of 2100 appears as 2,100 in the label.
  await addRows(
    sql,
    'intake_forms',
    prospects.toReversed().map((prospect) => ({
      full_name: prospect.name,
      phone: prospect.phone,
      email: prospect.email,
      answers: Object.fromEntries(prospect.answers.map((answer, index) => [questions[index], answer])),
      plan_label: `${prospect.plan} · ${prospect.price.toLocaleString('en')} ₪`,
      payment_amount: prospect.price,
      payment_ref: prospect.reference,
      payment_proof_url: prospect.proof ? proof : null,
      payment_status: prospect.refunded ? 'refunded' : prospect.verified ? 'verified' : 'pending',
      verified_at: prospect.verified ? hoursAgo(prospect.verified) : null,
      work_started_at: prospect.started ? hoursAgo(prospect.started) : null,
      refunded_at: prospect.refunded ? hoursAgo(prospect.refunded[0]) : null,
      refund_note: prospect.refunded?.[1],
      created_at: hoursAgo(prospect.hours),
    })),
  )
}

/** Stores the picture and returns its public link, without a host, so that it works on any site. */
async function addProof(sql: Sql, settings: Settings): Promise<string> {
  // The same path goes into the upload and the link, so the stamp is taken once and kept. A second
  // call could give a different name.
  const path = `intake/proof_5_${fileStamp()}.webp`
  await upload(sql, settings, [{ file: 'pictures/payment.webp', bucket: 'client-files', path }])
  return `/storage/v1/public/client-files/${path}`
}
