/** Examples of everything that opens above the page: dialogs, sheets, menus, toasts. */
import { html } from 'lit-html'
import { ask, askNumber, askText, tell } from '../ask.ts'
import { press } from '../button.ts'
import { textArea, textField } from '../field.ts'
import { deleteIcon, editIcon, plusIcon } from '../icons.ts'
import { menuButton } from '../menu.ts'
import { openSheet } from '../sheet.ts'
import { toast } from '../toast.ts'

/**
 * Offers a button for each kind of window and passes the answers of the questions to a toast as
 * text, so that the result of a dialog can be read on the page. `openNotes` is the fuller case, a
 * sheet that redraws its own content and may ask before it closes. The text here is a template
 * string because its line breaks and bullets belong to the message.
 */
const freeze = `להפשיר את הליווי עכשיו?

הספירה לסיום הליווי תמשיך מהרגע הזה.
• הסכום יירד מההכנסות ומהמאזן
• החוב שקוזז יוחזר ללקוח`

/**
 * `view` mentions `sheet` before it is declared. That works because only the click handlers use
 * it, and they run after `openSheet` has returned. Using `sheet` directly in `view` would throw on
 * the first call.
 */
function openNotes(layout: 'side' | 'middle' | 'wide') {
  // Belongs to one opening of the sheet, so each starts again at 3. A press on the first button
  // adds 8, giving 11 and then 19, and the sheet must be drawn again by hand to show them.
  let lines = 3
  const view = () => html`
    ${Array.from({ length: lines }, (_, index) => html`<p>📝 הערה ${index + 1}: לשמור על קצב ירידה איטי ולנשוף בעלייה.</p>`)}
    ${textField({ label: 'כותרת' })} ${textArea({ label: 'הוסף הערה, שיחה, החלטה...' })}
    <footer class="buttons">
      <button class="button" @click=${() => {
        lines += 8
        sheet.draw(view())
      }}>עוד שורות</button>
      <button class="button main" @click=${press(async () => {
        await new Promise((done) => setTimeout(done, 900))
        toast('ההערה נשמרה ✓')
        await sheet.close()
      })}>שמור</button>
    </footer>`
  const sheet = openSheet(
    {
      title: 'יומן מאמן',
      note: 'רק אתה רואה את ההערות',
      layout,
      // Stands in for unsaved changes: with 3 lines it is true at once and nothing is asked, while
      // with 11 the answer comes from the promise of `ask`. Text typed into the fields plays no
      // part.
      mayClose: () => lines < 4 || ask('לסגור בלי לשמור?', { yes: 'סגור', danger: true }),
    },
    view(),
  )
}

/**
 * `String` makes any answer visible, including one that isn't text. The delete action differs:
 * `&&` raises its toast only after a truthy answer. The number question starts at 7 and accepts
 * whole numbers from 1 to 90.
 */
export const windows = () => html`
  <div class="page" style="--width: 1080px">
    <section class="card">
      <header class="head">
        <h2>חלונות והודעות</h2>
        ${menuButton('פעולות', () => [
          { label: 'ערוך', icon: editIcon, run: () => toast('עריכה', 'info') },
          { label: 'העתק אימון', icon: plusIcon, run: () => toast('יום הועתק ✓') },
          {
            label: 'מחק',
            icon: deleteIcon,
            danger: true,
            run: async () =>
              (await ask('למחוק את הבלוק מהארכיון לצמיתות?', { yes: 'מחק', danger: true })) && toast('נמחק'),
          },
        ])}
      </header>
      <div class="row wrap">
        <button class="button" @click=${() => tell('ההצהרה נשלחה\nהמאמן יראה אותה בכרטיס שלך.')}>הודעה</button>
        <button class="button" @click=${async () => toast(String(await ask(freeze)), 'info')}>שאלה</button>
        <button class="button" @click=${async () => toast(String(await askNumber('כמה ימים להקפיא?', { value: 7, whole: true, min: 1, max: 90, step: 1 })), 'info')}>מספר</button>
        <button class="button" @click=${async () => toast(String(await askText('שם התבנית', { required: true })), 'info')}>טקסט</button>
        <button class="button" @click=${() => openNotes('middle')}>גיליון</button>
        <button class="button" @click=${() => openNotes('side')}>מהצד</button>
        <button class="button" @click=${() => openNotes('wide')}>רחב</button>
        <button class="button" @click=${() => toast('התוכנית נשמרה ✓')}>נשמר</button>
        <button class="button" @click=${() => toast('רשימת המתאמנים לא נטענה: 42501', 'err')}>נכשל</button>
        <button class="button" @click=${() => toast('התרגיל הוסר', 'info', { action: { label: 'בטל', run: () => toast('הוחזר ✓') } })}>עם פעולה</button>
      </div>
    </section>
  </div>`
