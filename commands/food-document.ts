/** Renders the table of common foods as a document, to print or to save as a PDF. */
import { readFileSync } from 'node:fs'
import { escapeHtml } from '../domain/escape-html.ts'
import { type CommonFood, commonFoods } from '../domain/nutrition/common-foods.ts'

/** Foods that the autopilot tends to get wrong. */
const CALIBRATION: [item: string, said: string, verified: string, note: string][] = [
  [
    '🍕 מגש פיצה משפחתי (רגיל, ~8 משולשים)',
    '1,200 קלוריות',
    '≈ 2,000–2,150 קלוריות (עד 2,500+ עם תוספות בשריות)',
    '8 משולשים × 255–285 קלוריות',
  ],
  ['🍕 משולש פיצה משפחתית, גבינה', '—', '≈ 255–285 קלוריות', 'שמינית מגש, כ-90–110 גרם עם הגבינה'],
  ['🥑 אבוקדו בינוני שלם (~200ג)', 'לרוב מוערך חסר', '≈ 320 קלוריות, 29 גרם שומן', '2 × 160 קלוריות'],
  ['🫒 כף שמן זית (14ג)', 'לרוב מוערך חסר', '≈ 124 קלוריות, 14 גרם שומן', 'שומן טהור: 884 קלוריות ל-100 גרם'],
  ['🥜 חופן שקדים (28ג)', 'לרוב מוערך חסר', '≈ 162 קלוריות, 14 גרם שומן', '0.28 × 579 קלוריות'],
  ['🍚 צלחת אורז לבן מבושל (~200ג)', '—', '≈ 260 קלוריות', '2 × 130 קלוריות, לפני שמן בבישול'],
  [
    '🧆 מנת פלאפל בפיתה עם טחינה',
    'לרוב מוערך חסר',
    '≈ 620 קלוריות, 25 גרם שומן',
    'פיתה 227, כדורים 269, טחינה 111 וסלט',
  ],
  ['🍗 חזה עוף צלוי (~150ג)', '—', '≈ 248 קלוריות, 47 גרם חלבון', '1.5 × 165 קלוריות'],
]

/**
 * Fills one template with the table and returns the whole page as a string; writing it to disk is
 * left to the caller. `now` changes only the two printed dates, so two calls on different days
 * differ nowhere else. `category`, `foodRow` and `style` are constants declared further down: they
 * are ready once the module has loaded, but a call from the top level above them would throw.
 */
export function foodDocument(now: Date): string {
  // Uses the time zone of the process, so around midnight the same moment can print a different
  // day on another machine.
  const date = now.toLocaleDateString('he-IL', { day: '2-digit', month: 'long', year: 'numeric' })
  // Counts entries, not distinct names: categories of 3 and 5 foods give 8, even if they share
  // one. The cover, the contents and the closing footer print this number, and the contents also
  // list the lengths it is made of.
  const total = commonFoods.reduce((sum, { foods }) => sum + foods.length, 0)
  // The replacement at the end runs over the finished page, so that it reaches ranges in the fixed
  // text and in table cells alike. It has to come after `escapeHtml`, which would turn its tags
  // into visible text. It needs an en dash between digits: `2,000–2,150` is wrapped as one
  // left-to-right unit, while `2,500+` stays as it is. The style sheet and the base64 fonts pass
  // untouched, because their ranges use plain hyphens. A range inside an attribute would be broken
  // by the inserted tags.
  return `<!doctype html>
<html lang="he" dir="rtl">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>מאגר התזונה המאומת</title>
<style>${style}</style>
</head>
<body>
<header class="cover">
  <p class="brand" dir="ltr">ZORVANE · QL ONLINE COACHING</p>
  <h1>מאגר התזונה<br><em>המאומת</em></h1>
  <p>ערכים תזונתיים מדויקים ל-500+ מאכלים — לכיול המאמן האוטומטי<br>מבוסס USDA FoodData Central ומאגר התזונה הלאומי של משרד הבריאות</p>
  <p class="total"><b>${total}</b>מאכלים · ערכים ל-100 גרם</p>
  <ul>
    <li>✔ USDA FoodData Central</li>
    <li>✔ מאגר צמרת · משרד הבריאות</li>
    <li>✔ קלוריות · חלבון · פחמימה · שומן</li>
  </ul>
  <footer>הופק ${date}</footer>
</header>

<section>
  <h2>על המאגר והמתודולוגיה</h2>
  <p>המאגר נועד לכייל את הערכים שהמאמן האוטומטי מחשב לפיהם. הערכים הם ל-100 גרם של המאכל כפי שאוכלים אותו — מבושל, צלוי או אפוי, כמו שכתוב בשמו — ולצדם מנה נפוצה, בארבע עמודות: קלוריות, חלבון, פחמימה ושומן.</p>
  <div class="box">
    <b>מקורות</b>
    <ul>
      <li><b>USDA FoodData Central</b> — SR Legacy ו-Foundation Foods.</li>
      <li><b>מאגר התזונה הלאומי "צמרת", משרד הבריאות</b> — כ-4,500 מאכלים ו-74 רכיבים תזונתיים ל-100 גרם, מהם כ-1,400 מתכונים ישראליים; זמין בפורטל המידע הממשלתי הפתוח.</li>
      <li><b>מזון מהיר ורשתות</b> — מול הערכים שהרשתות מפרסמות.</li>
    </ul>
  </div>
  <p><b>איך משתמשים:</b> מכפילים את הערך ל-100 גרם במשקל המנה בפועל. 150 גרם חזה עוף צלוי הם 1.5 × 165 = 248 קלוריות. בלי ניחושים עגולים.</p>
  <div class="box caution">הערכים הם ממוצעים מייצגים. אופן הבישול, שמן ותוספות משנים את הקלוריות מאוד — כשיש ספק, שוקלים.</div>
  <h3>תוכן העניינים</h3>
  <ol class="contents">
${commonFoods.map(({ title, foods }) => `    <li><span>${escapeHtml(title)}</span><i></i><b>${foods.length}</b></li>`).join('\n')}
    <li class="sum"><span>סה״כ</span><i></i><b>${total} מאכלים</b></li>
  </ol>
</section>

<section>
  <h2>🎯 כיול המאמן האוטומטי — תיקוני ערכים</h2>
  <p>ערכים שהמאמן האוטומטי נטה לטעות בהם, מול הערך המאומת. מגש הפיצה הוא הדוגמה להערכת חסר גדולה: במגש משפחתי כ-8 משולשים של 255–285 קלוריות, כלומר כ-2,000–2,150 קלוריות, ועד 2,500+ עם תוספות בשריות.</p>
  <table class="calibration">
    <thead><tr><th>פריט</th><th>מה שהמאמן אמר</th><th>הערך המאומת</th><th>הערה</th></tr></thead>
    <tbody>
${CALIBRATION.map((row) => `      <tr>${row.map((text) => `<td>${escapeHtml(text)}</td>`).join('')}</tr>`).join('\n')}
    </tbody>
  </table>
  <div class="box caution"><b>כלל אצבע:</b> מקורות הטעות העיקריים הם מאכלים עתירי שומן (שמנים 884, אגוזים 550–720, חמאה 717 קלוריות ל-100 גרם), מאפים ואוכל רחוב. תמיד מחשבים: משקל המנה בפועל × הערך ל-100 גרם.</div>
</section>

<section>
  <h2>📚 מאגר המאכלים המלא <small>(ערכים ל-100 גרם)</small></h2>
${commonFoods.map(category).join('\n')}
</section>

<footer class="end">
  <p>Zorvane · QL Online Coaching — מאגר תזונה מאומת · ${total} מאכלים · הופק ${date}</p>
  <p>מקורות: USDA FoodData Central · מאגר התזונה הלאומי הישראלי (צמרת), משרד הבריאות · פרסומי רשתות מזון רשמיים</p>
  <p>הערכים הם ל-100 גרם כפי שאוכלים; ערך של מנה = הערך ל-100 גרם × משקל המנה במאות גרמים.</p>
</footer>
</body>
</html>
`.replace(/\d[\d,]*–\d[\d,]*/g, '<bdi dir="ltr">$&</bdi>') // Hebrew text would turn ranges around
}

/**
 * The six headings must keep the order of the array in `foodRow`. The style sheet also goes by
 * position: the second column is the grey portion with 24% of the width, the third is the bold
 * calories, and the four from there on take 11% each, which leaves 32% for the name.
 */
const category = ({ title, foods }: (typeof commonFoods)[number]) => `
  <h3>${escapeHtml(title)} <small>${foods.length} מאכלים</small></h3>
  <table>
    <thead><tr><th>מאכל</th><th>מנה נפוצה</th><th>קק״ל</th><th>חלבון</th><th>פחמ׳</th><th>שומן</th></tr></thead>
    <tbody>
${foods.map(foodRow).join('\n')}
    </tbody>
  </table>`

/**
 * A missing or empty portion becomes a dash. The numbers have no such fallback, so a food without
 * fat shows its 0 and not a dash.
 */
const foodRow = ({ name, portion, kcal, protein, carbs, fat }: CommonFood) =>
  `      <tr>${[name, portion || '—', kcal, protein, carbs, fat].map((text) => `<td>${escapeHtml(text)}</td>`).join('')}</tr>`

/** Embeds the font, so that the document looks the same wherever it is opened and printed. */
const font = (part: string) => {
  // Resolves the package from this module, so the command works from any current directory. The
  // result is a URL in text form, hence the `new URL` before reading.
  const file = import.meta.resolve(`@fontsource-variable/heebo/files/heebo-${part}-wght-normal.woff2`)
  // Base64 turns 3 bytes into 4 characters, so each font adds a third more than its file size to
  // the page. Its alphabet has no quotes or brackets, so the address can stand in `url()`
  // unquoted.
  const source = `url(data:font/woff2;base64,${readFileSync(new URL(file)).toString('base64')}) format("woff2")`
  // Both parts share one family name, and the browser picks between them by character: `א`
  // (U+05D0) comes from the Hebrew file, digits and the en dash (U+2013) from the Latin one. A
  // sign in neither range, such as `≈` (U+2248), falls back to Arial. Each part other than
  // `hebrew` gets the Latin range, so a third part would need a case of its own.
  const range =
    part === 'hebrew' ? 'U+0307-0308, U+0590-05FF, U+20AA, U+FB1D-FB4F' : 'U+0000-00FF, U+2000-206F, U+2212'
  // The span of weights lets one variable file serve the 400, 700 and 900 used below. With a
  // single weight here, the browser would imitate the bold ones.
  return `@font-face { font-family: Heebo; font-weight: 100 900; src: ${source}; unicode-range: ${range} }`
}

/**
 * Built once, when the module loads, so a missing font file already fails the import. It must stay
 * below `font`, which can't be called before its declaration. The cover cancels the body's width:
 * in a body of 190mm its side margins are (190 − 210) / 2 = −10mm, so it fills the sheet, whose
 * first page has no margin. Its 296mm stay just under the 297mm of A4. The calibration table has a
 * fixed layout, so its header cells set the widths: 26 + 16 + 24 + 34 = 100%.
 */
const style = `
${font('hebrew')}
${font('latin')}
@page { size: A4; margin: 14mm }
@page :first { margin: 0 }
* { box-sizing: border-box; margin: 0; print-color-adjust: exact; -webkit-print-color-adjust: exact }
body { max-width: 190mm; margin: auto; background: #fff; color: #1a1a1a; font: 10.5pt/1.5 Heebo, Arial, sans-serif }
section { break-before: page; padding-block: 1px }
@media screen { section, .end { padding: 10mm 4mm } }
h2 { margin-block: 0 5mm; font-size: 19pt; line-height: 1.2 }
h3 { display: flex; justify-content: space-between; align-items: baseline; margin-block: 7mm 2mm; font-size: 13pt; break-after: avoid }
small { color: #666; font-size: 9.5pt; font-weight: 400 }
p, .box, table { margin-block-end: 4mm }
.cover { display: flex; flex-direction: column; justify-content: center; align-items: center; gap: 8mm; width: 210mm; max-width: 100vw; height: 296mm; padding: 20mm; margin-inline: calc((100% - min(210mm, 100vw)) / 2); background: #0a0a0a; color: #fff; text-align: center; break-after: page }
.cover + section { break-before: auto }
.cover p { margin: 0 }
.brand { color: #ff6b00; font-weight: 700; letter-spacing: .18em }
h1 { font-size: 46pt; line-height: 1.05; font-weight: 900 }
h1 em { color: #ff6b00; font-style: normal }
.total b { display: block; font-size: 110pt; line-height: 1; font-weight: 900 }
.cover ul { display: flex; flex-wrap: wrap; justify-content: center; gap: 3mm; padding: 0; list-style: none; font-size: 9.5pt }
.cover li { padding: 1.5mm 4mm; border: 1px solid #555; border-radius: 99px }
.cover footer { color: #aaa }
.box { padding: 4mm 5mm; border-inline-start: 1mm solid #ff6b00; background: #f6f4f1; break-inside: avoid }
.box ul { padding-inline-start: 5mm }
.caution { background: #fff3e8 }
.contents { padding: 0; list-style: none }
.contents li { display: flex; align-items: baseline; gap: 2mm }
.contents i { flex: 1; border-block-end: 1px dotted #999 }
.sum { margin-block-start: 2mm; font-weight: 700 }
table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums }
thead { display: table-header-group }
tr { break-inside: avoid }
th { background: #1a1a1a; color: #fff; font-size: 9pt; text-align: start }
th, td { padding: 1.3mm 2.5mm; border-block-end: 1px solid #e4e0da }
th:nth-child(n+3), td:nth-child(n+3) { width: 11% }
td:nth-child(2) { width: 24%; color: #666 }
td:nth-child(3) { font-weight: 700 }
.calibration { table-layout: fixed }
.calibration th:nth-child(1) { width: 26% }
.calibration th:nth-child(2) { width: 16% }
.calibration th:nth-child(3) { width: 24% }
.calibration th:nth-child(4) { width: 34% }
.calibration td { width: auto; vertical-align: top }
.calibration td:nth-child(2) { color: #b3261e; font-weight: 700 }
.calibration td:nth-child(3) { color: #1c7a3d; font-weight: 700 }
.end { margin-block-start: 10mm; color: #666; font-size: 9pt; text-align: center; break-inside: avoid }
.end p { margin: 0 }
`
