/** Renders the short guide: contents, chapters, and a link to support. */
import { MENU_COST, PLAN_COST } from '../../domain/credits.ts'
import { steps, tip } from '../shared/static-page/parts.ts'
import { chapters } from './chapters.ts'

/**
 * The value may contain markup, as the reading time does to keep its sign on the left.
 */
const figure = (value: string, name: string) =>
  `<div class="tile"><strong class="num big">${value}</strong><span>${name}</span></div>`

/**
 * Takes pairs of title and text, for the chapters' own facts as well as the shortcuts. The text is
 * put in as HTML, so it may hold bold labels.
 */
const facts = (all: readonly (readonly [string, string])[]) =>
  `<div class="grid facts-row">${all.map(([title, text]) => `<div class="card"><h3>${title}</h3><p>${text}</p></div>`).join('')}</div>`

/**
 * The costs come from the domain, so the guide follows when they change. Words in `<b>` must be
 * labels that appear on a screen: `guides.test.ts` looks for them, ignoring icons and punctuation.
 */
const shortcuts = facts([
  ['📋 יום אימון דומה', 'תפריט ⋮ של היום, <b>העתק אימון</b>, ואז <b>📋 הדבק</b>.'],
  ['✨ AI', `תוכנית ב-${PLAN_COST} טוקנים, תפריט ב-${MENU_COST}. שניהם יחד: <b>🧠 המאמן השני</b>.`],
  ['📱 מהטלפון', 'מוסיפים את האתר למסך הבית, והפאנל נפתח כמו אפליקציה.'],
  ["💬 צ'אט ישיר", "בכרטיס המתאמן לוחצים <b>💬 צ'אט</b> בשורה העליונה."],
])

/**
 * Contents and sections number the same list in the same order, so the links fit: the first
 * chapter has index 0, the link `#s1` and the id `s1`. Moving a chapter therefore changes its
 * address. The number of chapters is counted, but the minutes of reading are fixed text. Both
 * buttons start hidden, because they do nothing until `main.ts` finds them by their ids, `print`
 * and `to-top`. A mark gets the warning colour only if it is exactly the word compared here.
 */
export default `
<header class="top-bar">
  <p class="row grow"><strong class="brand">ZV</strong> מדריך לשימוש — פאנל מאמן</p>
  <button class="button" id="print" hidden>הורד PDF</button>
  <a class="button bare either" href="{{homePage}}">← חזרה</a><a class="button bare either" href="/coaches/">← חזרה</a>
</header>
<main class="page text-page guide">
  <p class="on-paper"><strong>ZV Online Coaching — מדריך פאנל המאמן</strong><br><small>הופק אוטומטית מהמדריך הדיגיטלי</small></p>
  <div class="hero">
    <p class="chip accent" dir="ltr">📖 COACH GUIDE</p>
    <h1>מדריך <span class="tone accent">פאנל המאמן</span></h1>
    <p class="quiet" dir="ltr">ZV Online Coaching</p>
    <p>איך מנהלים מתאמנים, בונים תוכניות, עוקבים אחרי תוצאות וסוגרים עסקאות.</p>
    <div class="figures">${figure(String(chapters.length), 'פרקים')}${figure('<bdi dir="ltr">~12</bdi>', 'דקות קריאה')}${figure('100%', 'עברית')}</div>
  </div>
  <nav class="card contents" aria-labelledby="contents">
    <h2 id="contents">תוכן עניינים</h2>
    <ol>${chapters.map(({ title }, index) => `<li><a class="row" href="#s${index + 1}"><span class="num">${index + 1}</span> ${title}</a></li>`).join('')}</ol>
  </nav>
  ${chapters
    .map(
      (chapter, index) => `
  <section id="s${index + 1}">
    <header class="row"><span class="emblem">${chapter.icon}</span><div><h2>${chapter.title}</h2><p class="quiet">${chapter.note}</p></div></header>
    ${steps(
      ...chapter.steps.map(
        ({ title, text, mark }) =>
          `<strong>${title}</strong>${mark ? ` <small class="chip ${mark === 'חשוב' ? 'warn' : 'good'}">${mark}</small>` : ''}<br>${text}`,
      ),
    )}
    ${chapter.alert ? tip(chapter.alert) : ''}
    ${chapter.facts ? facts(chapter.facts) : ''}
  </section>`,
    )
    .join('')}
  <section>
    <header class="row"><span class="emblem">⚡</span><div><h2>קיצורי דרך מהירים</h2><p class="quiet">הפעולות הכי נפוצות</p></div></header>
    ${shortcuts}
  </section>
  <footer><a class="button" href="https://wa.me/{{supportPhone}}">משהו לא ברור? כתוב לנו בוואטסאפ</a></footer>
</main>
<button class="button icon to-top" id="to-top" aria-label="חזרה לראש הדף" hidden>↑</button>`
