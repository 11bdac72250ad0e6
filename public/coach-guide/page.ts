/**
 * The coaches' guide as HTML: the top bar, the sidebar, and the sections. The build writes it into `index.html`, so that
 * the guide can be read without scripts.
 */
import { sections } from './sections.ts'

/** The sidebar's links in groups. They are sorted by what a coach looks for, not in the order of the page. */
const groups: readonly (readonly [
  title: string,
  links: readonly (readonly [id: string, label: string])[],
])[] = [
  [
    'מדריך',
    [
      ['intro', '📋 סקירה כללית'],
      ['start', '🚀 התחלה מהירה'],
      ['whatsnew', '🆕 מה חדש'],
    ],
  ],
  [
    'ניהול לקוחות',
    [
      ['clients', '👥 לקוחות'],
      ['training', '🏋️ תוכנית אימונים'],
      ['strength', '🏋️ פאוורליפטינג'],
      ['nutrition', '🥗 תפריט תזונה'],
    ],
  ],
  [
    "פיצ'רים",
    [
      ['cycle', '🔄 ניהול סייקל'],
      ['progress', '📈 מעקב התקדמות'],
      ['weighins', '⚖️ שקילות שבועיות'],
      ['chat', "💬 צ'אט וצ'ק-אין"],
      ['branding', '🎨 מיתוג אישי'],
      ['deputies', '👥 סגנים וחלוקת הכנסה'],
    ],
  ],
  [
    'עסקי',
    [
      ['plans', '💰 מסלולי תמחור'],
      ['pricing', '💰 מחירון וחידוש אוטומטי'],
      ['payments', '💳 לוח תשלומים'],
      ['push', '🔔 התראות Push'],
      ['ai', '✨ AI'],
    ],
  ],
]

/**
 * Id and label go into the markup as they are, so they must already be valid HTML. The id has to
 * equal that of a section, or the link jumps nowhere.
 */
const linkItem = ([id, label]: readonly [string, string]) => `<li><a href="#${id}">${label}</a></li>`

/**
 * This text is placed on the page twice, in the sidebar and in the introduction's unfolding list
 * for phones. An `id` attribute in it would therefore occur twice. The questions stand apart from
 * the groups, below a line.
 */
const links = `
  ${groups.map(([title, all]) => `<h2>${title}</h2><ul>${all.map(linkItem).join('')}</ul>`).join('')}
  <hr>
  <ul>${linkItem(['faq', '❓ שאלות נפוצות'])}</ul>`

/**
 * Titles and texts may contain markup, as the chat's chip does, because nothing escapes them. A
 * literal `<` or `&` has to be written as an entity. Each id must belong to a section, as in the
 * sidebar.
 */
const features = [
  ['clients', '👥', 'לקוחות', 'כל מה שיש לדעת על מתאמן, בכרטיס אחד'],
  ['training', '🏋️', 'תוכנית אימונים', 'ביד, מתבנית או עם AI'],
  ['nutrition', '🥗', 'תפריט תזונה', 'ארוחות, אופציות וחלופות'],
  ['cycle', '🔄', 'סייקל', 'סטטוס, פרוטוקול והיסטוריה'],
  ['progress', '📈', 'התקדמות', 'משקל, אחוז שומן ומסה רזה'],
  ['chat', '💬', 'צ\'אט וצ\'ק-אין <small class="chip accent">חדש</small>', 'שיחה פרטית, ועדכון פעם בשבוע'],
  ['branding', '🎨', 'מיתוג', 'הלוגו, הצבע והשם שלך'],
  ['push', '🔔', 'התראות Push', 'הודעה אחת לכולם, עכשיו או בזמן שתבחר'],
].map(
  ([id, icon, title, text]) => `
    <a class="card" href="#${id}"><span class="emblem">${icon}</span><span><strong>${title}</strong><br><small class="quiet">${text}</small></span></a>`,
)

/**
 * A plain string, put together once when the module is first imported. The introduction is written
 * out here because it alone has the `h1`, the cards and the phone's list; the others share one
 * pattern, in the order of `sections`. A section without an id gets no `id` attribute, so no link
 * can lead to it. Each list is joined with an empty string, since an array placed directly in a
 * template would bring commas into the page.
 */
export default `
<header class="top-bar">
  <p class="grow"><strong>RI Dazededo — מדריך מאמנים</strong><br><small class="quiet">גרסה 4.0 · יוני 2026</small></p>
  <a class="button bare" href="/coach/">← פאנל מאמן</a>
</header>
<div class="desk">
<nav class="drawer topics" aria-label="נושאים"><div>${links}</div></nav>
<main class="page text-page guide">
  <section id="intro">
    <p class="tag">מדריך מאמנים</p>
    <h1>ברוך הבא לפלטפורמת QL</h1>
    <p>כאן בונים תוכניות ותפריטים, עוקבים אחרי כל מתאמן ומנהלים את הכסף. המתאמן עובד מאפליקציה משלו, בלוגו ובצבע שלך. לא צריך לקרוא הכול: בחר נושא, ועשה אותו בפאנל תוך כדי קריאה.</p>
    <div class="grid features">${features.join('')}</div>
    <details class="unfold topics only-phone"><summary>כל הנושאים</summary><div>${links}</div></details>
  </section>
  ${sections
    .map(
      ({ id, tag, title, text }) => `
  <section${id ? ` id="${id}"` : ''}>
    <p class="tag">${tag}</p>
    <h2>${title}</h2>
    ${text}
  </section>`,
    )
    .join('')}
  <footer>
    <span>QL Online Coaching Platform · מדריך מאמנים גרסה 4.0 · יוני 2026</span>
    <a href="/coach/">← חזרה לפאנל המאמן</a>
  </footer>
</main>
</div>`
