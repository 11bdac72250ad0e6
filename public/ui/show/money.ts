/** Examples of numbers, charts, list rows with actions, and tables: money, requests, coaches. */
import { html } from 'lit-html'
import { barChart } from '../bar-chart.ts'
import { redraw } from '../draw.ts'
import { fold } from '../fold.ts'
import { closeIcon, moreIcon, phoneIcon } from '../icons.ts'
import { keyFigures } from '../key-figures.ts'
import { lineTable } from '../line-table.ts'
import { listRow } from '../list-row.ts'
import { inShekels } from '../numbers.ts'

/**
 * Lays out two cards of figures, rows and a chart, with a table of coaches below them. The three
 * lists of twelve here are joined by position into the chart's bars, so they must keep the same
 * length and order. The table is the only part with state: `opened` holds the key of the open row,
 * `open` changes it and asks for a redraw, and `coaches` reads it again.
 */
const months = ['ינו׳', 'פבר׳', 'מרץ', 'אפר׳', 'מאי', 'יוני', 'יולי', 'אוג׳', 'ספט׳', 'אוק׳', 'נוב׳', 'דצמ׳']
const income = [11_200, 10_450, 5200, 12_100, 13_600, 12_750, 11_300, 10_900, 13_800, 14_100, 13_150, 14_850]
/**
 * These add up to 52,610, the expenses figure that `money` spells out by hand above the chart, so
 * change both together. March (index 2) is the one month where spending, 6,800, is above the
 * income of 5,200.
 */
const spent = [4100, 3900, 6800, 3750, 4200, 3980, 4050, 5200, 3900, 4150, 4600, 3980]

/**
 * One template used in two rows: lit-html creates separate elements for each place it is rendered.
 */
const more = html`<button class="button bare icon" aria-label="עוד">${moreIcon}</button>`
/**
 * The `bdi` keeps the plus sign to the left of the digits within Hebrew text. The amount is
 * inserted as it is, without a thousands separator: 1350 gives +1350. The sign is fixed, so pass
 * positive amounts.
 */
const plus = (amount: number) => html`<bdi dir="ltr">+${amount}</bdi> ₪`

/**
 * Calls `coaches`, a constant declared further down, so it can only run once the module has
 * finished loading.
 */
export const money = () => html`
  <div class="page" style="--width: 1080px">
    <div class="grid" style="--min: 300px; align-items: start">
      <section class="card">
        ${keyFigures({ value: inShekels(350), label: 'יתרת חוב', tone: 'orange' }, [
          { value: 'לפני 4 ימים', label: 'עודכן לאחרונה' },
          { value: 'תקין', label: 'סטטוס תשלום' },
        ])}
        ${keyFigures({ value: inShekels(41_850), label: 'הכנסות' }, [
          { value: 38, label: 'עסקאות' },
          { value: 17, label: 'תוכניות אימון' },
          { value: 16, label: 'תפריטי תזונה' },
        ])}
        <ul class="list">
          ${listRow({ title: 'R-2026-0431', note: '6.11.2026 · ביט', more: 'ליווי עבור דנה לוי · חודש 11 נובמבר · תשלום 5 מתוך 6', value: inShekels(550), actions: more })}
          ${listRow({ title: 'R-2026-0398 · מבוטלת', note: 'סיבה: סכום שגוי', value: inShekels(500), actions: more, gone: true })}
          ${listRow({ title: 'אלכסנדרה־ויקטוריה בן אברהם־רוזנצווייג', note: 'תשלום ⏳ ממתין', value: plus(1350) })}
          ${listRow({ title: '💰 רכישה', note: '20.12.2026, 09:12', value: html`<bdi dir="ltr">+1,100</bdi>`, tone: 'good', left: 'יתרה: 2,280' })}
          ${listRow({
            title: 'מיכל שגב',
            note: '💬 מהצ׳אט · 25.12.2026',
            more: 'רוצה לרדת 8 קילו עד הקיץ',
            actions: html`<a class="button icon" href="tel:052" aria-label="טלפון">${phoneIcon}</a><button class="button">סמן שולם</button>`,
          })}
          ${listRow({
            title: 'אלון גבע',
            note: 'alon@example.test',
            actions: html`<button class="button icon" aria-label="דחה">${closeIcon}</button><button class="button main">✓ אשר</button>`,
          })}
        </ul>
      </section>
      <section class="card">
        ${keyFigures({ value: inShekels(98_490), label: 'רווח נקי', tone: 'good', giant: true }, [
          { value: inShekels(151_100), label: 'הכנסות' },
          { value: inShekels(52_610), label: 'הוצאות' },
        ])}
        ${barChart({
          label: 'הכנסות והוצאות לפי חודש',
          bars: months.map((name, at) => ({ name, income: income[at]!, expenses: spent[at]! })),
        })}
        <div class="surface">
          ${fold({ id: 'show-expense', icon: '➕', title: 'רישום הוצאה חדשה', body: () => html`<p>סכום, תאריך, קטגוריה</p>` })}
        </div>
      </section>
    </div>
    <section class="surface">${coaches()}</section>
  </div>`

/**
 * The cells pick their values by position: address, name, role, number of trainees, tokens, tone.
 * `as const` keeps each row a tuple, so every position has its own type. Tokens are text that is
 * already formatted.
 */
const rows = [
  ['galit', 'גלית אדלר', '🏢 בעל סטודיו', 5, '2,500', 'good'],
  ['yael', 'יעל ברק', 'מאמן רגיל', 0, '—', ''],
  ['amit', 'עמית נחמני', 'מאמן רגיל', 6, '80', 'bad'],
  ['roni', 'אלכסנדרה־ויקטוריה בן אברהם־רוזנצווייג', 'מאמן בכיר', 20, '2,100', 'good'],
] as const
/**
 * Lives outside `coaches` so that the choice survives a redraw. It starts with the key of the
 * third row.
 */
let opened: string | null = 'amit'

const coaches = () =>
  lineTable({
    columns: [
      {
        name: 'מאמן',
        // Skips the role in third place. The number of trainees is repeated here under
        // `only-phone`, because its own column is marked `onlyDesk`.
        cell: ([address, name, , many]) =>
          html`<b>${name}</b><br><small>${address}@example.test<span class="only-phone"> · ${many} מתאמנים</span></small>`,
      },
      { name: 'דרגה', width: '7.5rem', onlyDesk: true, cell: ([, , role]) => role },
      { name: 'מתאמנים', width: '5.5rem', isNumber: true, onlyDesk: true, cell: ([, , , many]) => many },
      {
        name: 'טוקנים',
        width: '4rem',
        isNumber: true,
        cell: ([, , , , tokens, tone]) => html`<b class=${`tone ${tone}`}>${tokens}</b>`,
      },
    ],
    rows,
    // Must be unique among the rows and be the same value that `opened` holds, otherwise the open
    // row can't be told from the others.
    keyOf: ([address]) => address,
    opened,
    // The assignment comes first, because the redraw builds the table anew from `opened`.
    open(address) {
      opened = address
      redraw()
    },
    // Takes no notice of the row, so whichever coach is opened shows the same figures.
    body: () => html`
      ${keyFigures({ value: inShekels(41_850), label: 'הכנסות' }, [{ value: 38, label: 'עסקאות' }])}
      <div class="surface">${fold({ id: 'show-role', icon: '🎖️', title: 'דרגה', summary: 'מאמן רגיל', body: () => html`<p>מאמן רגיל</p>` })}</div>`,
  })
