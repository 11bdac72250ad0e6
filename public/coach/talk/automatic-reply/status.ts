/** The sheet shown while automatic replies are on: the hours left, the log, more hours, and the off switch. */
import { html } from 'lit-html'
import { sb } from '../../../backend.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { autopilot, hoursLeftText, updateAutopilot } from './hours.ts'
import { openAutopilotLog } from './log.ts'
import { openAutopilotShop } from './shop.ts'

export function openAutopilotStatus(): void {
  // Wraps an action that opens something else, so that this sheet is gone first. The handler reads
  // `sheet` only on a click, by which time the constant below is set.
  const then = (go: () => unknown) =>
    press(async () => {
      // Waiting here keeps the order: the log or the shop opens after this sheet has closed, not
      // on top of it.
      await sheet.close()
      await go()
    })
  const sheet = openSheet(
    { title: '🤖 מאמן אוטומטי — פעיל' },
    () => html`
      <p>
        <b>נותרו ${hoursLeftText()}</b> · ה-AI עונה תוך כמה דקות ישירות בצ'אט של הלקוח (הודעה שנראית ממך, מסומנת 🤖 אצלך).
        סיכום כל שיחה מגיע להתראות + ליומן כאן.
      </p>
      <footer class="buttons">
        <button type="button" class="button main" @click=${then(openAutopilotLog)}>📋 יומן שיחות</button>
        <button type="button" class="button" @click=${then(openAutopilotShop)}>➕ הארך מנוי</button>
        <button type="button" class="button bare" @click=${press(async () => {
          const isSure = await ask('לכבות את המאמן האוטומטי? (לא יינתן החזר טוקנים)', {
            yes: 'כבה',
            danger: true,
          })
          if (!isSure) return
          await sheet.close()
          await deactivateAutopilot()
        })}>⏸ כבה מנוי</button>
      </footer>`,
  )
}

/** Switches the replies off. Hours already bought keep running down, and a later purchase adds to what is left. */
async function deactivateAutopilot(): Promise<void> {
  // Writes only the flag and asks for the end time back, so the row keeps its `autopilot_until`.
  const stored = await sb
    .from('coaches')
    .update({ autopilot_active: false })
    .eq('email', panel.coachEmail)
    .returning('autopilot_until')
  // Without an accepted write the panel's own state stays as it was, and goes on showing the
  // replies as active.
  if (!accepted(stored)) return
  // Takes over the stored end time, which may be later than the one known here if hours were
  // bought on another device. If no row or no end time comes back, the known one is kept.
  updateAutopilot({
    autopilot_active: false,
    autopilot_until: stored.data[0]?.autopilot_until ?? autopilot.until,
  })
  toast('🤖 מאמן אוטומטי כובה', 'info')
}
