/** What each presenter is owed. Counts only orders whose payment the owner has confirmed. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { inShekels } from '../../ui/numbers.ts'
import { wholePage } from '../people.ts'
import { reloadButton } from '../reload-button.ts'

/**
 * The argument is ignored by the query and serves as the key of the reading. The card, its reload
 * button, and the code that changes an order's status or deletes a presenter all pass the same
 * wholePage, so a load started there refreshes the rows shown here.
 */
export const commissions = reading((_: typeof wholePage) => sb.from('v_presenter_commissions').select())

/**
 * Each presenter has a tbody of their own, which keeps the second line with the row it belongs to.
 * That line appears only when the pending commission is above 0, and its amount isn't part of the
 * bold one: 120 owed and 30 pending show as 120, then 30 more.
 */
export const commissionsCard = (): TemplateResult => html`
  <section class="card">
    <header class="head">
      <h2>💰 עמלות שנצברו</h2>
      ${reloadButton(() => commissions.load(wholePage))}
    </header>
    ${commissions.view(wholePage, 'אין נתונים עדיין', (rows) =>
      rows.length
        ? html`
          <p class="quiet">נספרות רק עסקאות שהתשלום בהן אושר</p>
          <div class="table"><table class="commissions">
            <thead><tr><th>פרזנטור</th><th>עסקאות</th><th>רווח</th><th>לתשלום</th></tr></thead>
            ${rows.map(
              (row) => html`
              <tbody>
                <tr>
                  <td><bdi>${row.presenter_name || '—'}</bdi></td>
                  <td class="num">${row.orders ?? 0}</td>
                  <td class="num">${inShekels(row.profit ?? 0)}</td>
                  <td class="num"><b>${inShekels(row.commission ?? 0)}</b></td>
                </tr>
                ${
                  (row.pending_commission ?? 0) > 0
                    ? html`<tr class="pending"><td colspan="4"><small>⏳ ${counted(row.pending_orders!, 'אחת ממתינה', 'ממתינות')} לאישור תשלום · ${inShekels(row.pending_commission!)} נוספים</small></td></tr>`
                    : nothing
                }
              </tbody>`,
            )}
          </table></div>`
        : html`<p class="quiet">עדיין לא בוצעו עסקאות עם שיוך לפרזנטור.</p>`,
    )}
  </section>`
