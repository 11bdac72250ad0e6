/** Database updates to run by hand: the owner chooses one, copies it, and pastes it on the server. */
import { html, type TemplateResult } from 'lit-html'
import { press } from '../../ui/button.ts'
import { copyText } from '../../ui/copy.ts'
import { update } from '../../ui/draw.ts'
import { bindInput, selectField, textAreaInput } from '../../ui/field.ts'
import { openSheet } from '../../ui/sheet.ts'
import './setup.css'
import { DB_MIGRATIONS } from './updates.ts'

/**
 * One state for the whole dialog. `sql` is the editable text, which may differ from the chosen
 * update.
 */
const setup = { chosen: 0, sql: '', isCopied: false }

export function showDbSetupModal(): void {
  // Must come before the sheet opens: it puts back the first update, so edits from an earlier
  // opening don't reappear.
  dbPick(0)
  openSheet({ title: '🗄️ הרצת עדכון במסד הנתונים', layout: 'wide' }, view)
}

/** Replaces the text, also if it was edited, with the chosen update. */
function dbPick(i: number): void {
  // An index outside the list gives undefined, and the current choice and text then stay.
  const chosen = DB_MIGRATIONS[i]
  if (chosen) update(setup, { chosen: i, sql: chosen.sql.trim() })
}

/**
 * A click inside the text area selects all of its text. The surrounding div has no select method,
 * so the optional call does nothing there.
 */
const view = (): TemplateResult => html`
  <div class="stack" id="database">
    <div>
      <p>
        <bdi>1. בחר עדכון</bdi> · <bdi>2. לחץ <b>📋 העתק SQL</b></bdi> ·
        <bdi>3. הרץ על השרת <code dir="ltr">npm run psql</code> ← הדבק ← <bdi>Enter</bdi></bdi>
      </p>
      <p class="quiet">בטוח להרצה חוזרת — אם כבר הורץ, שום דבר לא יישבר.</p>
    </div>
    ${selectField({
      label: 'עדכון',
      value: setup.chosen,
      choices: DB_MIGRATIONS.map(({ name }, i) => [i, name] as const),
      change: dbPick,
    })}
    <div class="sql" dir="ltr" @click=${(event: Event) => (event.target as HTMLTextAreaElement).select?.()}>
      ${textAreaInput({ label: 'SQL', ...bindInput(setup, 'sql') })}
    </div>
    <footer>
      <button class="button main grow" @click=${press(copy)}>${setup.isCopied ? '✓ הועתק!' : '📋 העתק SQL'}</button>
    </footer>
  </div>`

/**
 * Copies the text as edited. If copying fails, the button keeps its usual label; after success it
 * confirms for two seconds.
 */
async function copy(): Promise<void> {
  if (!(await copyText(setup.sql))) return
  update(setup, { isCopied: true })
  setTimeout(() => update(setup, { isCopied: false }), 2000)
}
