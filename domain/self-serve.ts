/** Membership without a coach: the three plans, what their credits pay for, and the terms of use. */
import { amounts } from './amounts.ts'
import { addDays, atNoon } from './calendar.ts'
import { MENU_COST, PLAN_COST } from './credits.ts'
import { israelToday } from './israel-day.ts'

type SelfServePlan = (typeof SELF_SERVE_PLANS)[number]

/** `tokens` are the credits granted when the owner approves the membership. */
export const SELF_SERVE_PLANS = amounts.selfServePlans
export const DEFAULT_SELF_SERVE_PLAN = 'm3'

/** The pack of extra credits that a trainee can request, up to `most` at once. The price is in shekels. */
export const CREDIT_PACK = amounts.creditPack

/** Version of the terms' wording. It is stored with the signature, followed by the plan's key. */
const TERMS_VERSION = 'fl-2026-12-26'

export const selfServePlan = (key: string | null | undefined): SelfServePlan =>
  SELF_SERVE_PLANS.find((plan) => plan.key === key) ??
  SELF_SERVE_PLANS.find((plan) => plan.key === DEFAULT_SELF_SERVE_PLAN)!

export const selfServeTermsVersion = (key: string | null | undefined): string =>
  `${TERMS_VERSION}-${selfServePlan(key).key}`

/** Returns how many pairs of a training plan and a menu the credits pay for. */
export const buildsPaidBy = (tokens: number | null | undefined): number =>
  Math.floor((tokens ?? 0) / (PLAN_COST + MENU_COST))

/** "750 טוקנים · 3 תוכניות ו-3 תפריטים" */
export function selfServeSummary(key: string): string {
  const { tokens } = selfServePlan(key)
  const count = buildsPaidBy(tokens)
  return `${tokens} טוקנים · ${count === 1 ? 'תוכנית ותפריט' : `${count} תוכניות ו-${count} תפריטים`}`
}

interface Clause {
  title: string
  text: string
}

/** Only the first clause differs from plan to plan. */
export const selfServeTerms = (key: string): Clause[] => [
  {
    title: '1. מהות המסלול',
    text: `המסלול העצמאי לתקופה של ${selfServePlan(key).label} מעניק גישה אישית לכלים לבניית תוכנית אימונים ותפריט תזונה, וכולל ${selfServePlan(key).tokens} טוקנים. בניית תוכנית אימונים בעזרת הסוכן עולה ${PLAN_COST} טוקנים, ובניית תפריט ${MENU_COST} טוקנים. עריכה ידנית אינה עולה טוקנים.`,
  },
  ...COMMON,
]

const COMMON: readonly Clause[] = [
  {
    title: '2. מה המסלול אינו כולל',
    text: 'המסלול אינו כולל מאמן אנושי, מעקב אישי או התאמה אישית בידי אדם. התוכניות והתפריטים נבנים אוטומטית לפי הפרטים שמסרת. ליווי עם מאמן הוא שירות נפרד, במחיר נפרד.',
  },
  {
    title: '3. הצהרת בריאות',
    text: 'בהצטרפותך אתה מצהיר שמלאו לך 18 שנים, שמצב בריאותך מאפשר פעילות גופנית ושינוי תזונה או שקיבלת לכך אישור רופא, ושהפרטים שמסרת מלאים ונכונים. אם חל שינוי במצבך הבריאותי, עליך להפסיק ולהתייעץ עם רופא לפני שתמשיך.',
  },
  {
    title: '4. מידע כללי ולא ייעוץ רפואי',
    text: 'התוכניות, התפריטים וכל מידע אחר בשירות הם מידע כללי. הם אינם ייעוץ רפואי, אבחון או טיפול, ואינם תחליף להתייעצות עם רופא, דיאטן קליני או בעל מקצוע מוסמך אחר.',
  },
  {
    title: '5. אחריותך באימון ובתזונה',
    text: 'האימון והתזונה לפי התוכנית נעשים באחריותך: התאמת העומס ליכולתך, ביצוע נכון ובטוח, בדיקת רכיבי המזון והימנעות ממה שאתה רגיש אליו. אם אתה חש כאב, סחרחורת או קוצר נשימה חריג, הפסק מיד ופנה לעזרה רפואית.',
  },
  {
    title: '6. הגבלת אחריות',
    text: 'מפעילי השירות אינם אחראים לנזק שנגרם משימוש בתוכנית או בתפריט בניגוד להנחיות, מפרטים שגויים שנמסרו או מהפסקה זמנית בשירות. אין באמור כאן כדי לגרוע מאחריות שלא ניתן להגביל לפי דין.',
  },
  {
    title: '7. טוקנים',
    text: 'טוקנים הם יחידות שימוש פנימיות. הם אינם כסף, אינם ניתנים להמרה, להעברה או להחזר כספי, ומשמשים רק לבנייה בשירות. טוקנים שנוצלו לבנייה שהושלמה אינם מוחזרים אם התוצאה אינה לרוחך; על בנייה שנכשלה הטוקנים מוחזרים.',
  },
  {
    title: '8. מהבקשה לחשבון',
    text: 'ההרשמה יוצרת בקשה בלבד. המפעילים מאשרים כל בקשה ידנית בתוך שלושה ימי עסקים. בקשה שלא אושרה במועד זה פוקעת, וניתן להגיש בקשה חדשה.',
  },
  {
    title: '9. ביטול',
    text: 'ניתן לבטל את העסקה לפי חוק הגנת הצרכן והתקנות מכוחו, בהודעה למפעילים. ההחזר, אם מגיע, יחושב לפי הדין ובהתחשב בשימוש שנעשה בשירות.',
  },
  {
    title: '10. חשבון אישי ושימוש הוגן',
    text: 'החשבון אישי ומיועד לשימושך בלבד. אין לשתף אותו, למכור את תוצריו, להפעיל בו כלים אוטומטיים או לנסות לעקוף את מנגנון הטוקנים. שימוש כזה עלול להביא לחסימת החשבון.',
  },
  {
    title: '11. פרטים אישיים',
    text: 'הפרטים שמסרת משמשים לבניית התוכניות והתפריטים, להפעלת החשבון וליצירת קשר בענייניו. הם נשמרים באמצעי אבטחה מקובלים ואינם נמסרים לאחרים אלא לצורך מתן השירות או לפי דין. ניתן לבקש לעיין בהם, לתקנם או למחקם.',
  },
  {
    title: '12. קניין רוחני',
    text: 'הזכויות בשירות, בעיצובו, בתוכנו ובכליו שייכות למפעילים. התוכניות והתפריטים שנבנו עבורך עומדים לשימושך האישי, ואין להפיצם או לעשות בהם שימוש מסחרי.',
  },
  {
    title: '13. שינויים בתקנון',
    text: 'המפעילים רשאים לעדכן את התקנון. הנוסח המחייב אותך הוא זה שאישרת בהצטרפותך, המזוהה לפי גרסת הנוסח שמופיעה בסוף המסמך ונשמרת עם חתימתך.',
  },
  {
    title: '14. דין וסמכות שיפוט',
    text: 'על תקנון זה חלים דיני מדינת ישראל, וסמכות השיפוט הבלעדית נתונה לבתי המשפט המוסמכים בישראל.',
  },
]

/** Requests are answered within three working days. Friday and Saturday don't count. Returns the last of them. */
export function lastDayToAnswer(pendingSince: string): string {
  let day = pendingSince
  for (let left = 3; left; ) {
    day = addDays(day, 1)
    if (atNoon(day).getDay() < 5) left--
  }
  return day
}

/** Whether nobody has answered a request in time. The owner's console marks such requests later. */
export const hasLapsed = (
  { freelancer_status, pending_since }: { freelancer_status: string | null; pending_since: string | null },
  today = israelToday().ymd,
): boolean =>
  freelancer_status === 'expired' ||
  (freelancer_status === 'pending' && !!pending_since && lastDayToAnswer(pending_since) < today)

interface Applicant {
  freelancer_status: string | null
  freelancer_since: string | null
  client_type: string | null
  coach_email: string | null
  agreed_at: string | null
}

/**
 * True for somebody who has applied for the self-serve track but isn't approved by the platform's owner yet, and never
 * trained here. Their row names the owner as their coach. The database has the same rule: `private.is_open_request`.
 */
export const isOpenRequest = (
  { freelancer_status, freelancer_since, client_type, coach_email, agreed_at }: Applicant,
  owner: string,
): boolean =>
  !!freelancer_status &&
  !freelancer_since &&
  !agreed_at &&
  client_type !== 'freelancer' &&
  (coach_email || owner) === owner
