/** The archive of a trainee's earlier menus. Restoring one archives the menu that it replaces. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted, number } from '../../../domain/numbers.ts'
import { type ArchivedMenu, stripNonMeals } from '../../../domain/nutrition/menu.ts'
import { menuCounts, readMenuArchive, restoredMenu } from '../../../domain/nutrition/menu-archive.ts'
import { avoidedNote } from '../../../domain/nutrition/menu-avoided.ts'
import { succeeded } from '../../rows/answers.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { fold } from '../../ui/fold.ts'
import { toast } from '../../ui/toast.ts'
import { type EditedMenu, withTargets } from './menu.ts'
import { storeInstead } from './saving.ts'

/**
 * An empty archive shows nothing at all, so the section first appears once a menu has been
 * archived.
 */
export const menuArchive = (menu: EditedMenu): TemplateResult | typeof nothing =>
  menu.now.archive.length
    ? fold({
        id: 'menu-archive',
        level: 3,
        icon: '🗄️',
        title: 'תפריטים קודמים',
        summary: `${menu.now.archive.length}`,
        body: () => html`<ul class="list">${menu.now.archive.map((archived) => row(menu, archived))}</ul>`,
      })
    : nothing

const nameOf = ({ label }: ArchivedMenu) => label || 'תפריט קודם'

function row(menu: EditedMenu, archived: ArchivedMenu): TemplateResult {
  const { meals, calories } = menuCounts(archived)
  // A missing or unreadable date parses to NaN, which is falsy, so `when` stays empty and `date`
  // is not called. The `!` relies on that check.
  const when = Date.parse(archived.archived_at ?? '') ? date(archived.archived_at!) : ''
  return html`
    <li class="item">
      <span class="text"><b>${nameOf(archived)}</b><small>${when} · ${counted(meals, 'ארוחה אחת', 'ארוחות')} · ${number(calories)} קק"ל</small></span>
      ${
        menu.page.mayEdit() && menu.page.savesItself() // deputies may not
          ? html`<button class="button small" @click=${press(() => restoreMenu(menu, archived))}>↩ שחזר</button>`
          : nothing
      }
    </li>`
}

/**
 * Asks first, then reads the stored archive, builds the restored menu from it and stores that.
 * Each step can end the restore, and nothing is stored before the last one.
 */
async function restoreMenu(menu: EditedMenu, archived: ArchivedMenu): Promise<void> {
  const { page } = menu
  if (!page.requireChange()) return
  // The old menu is checked against today's list, which may have grown since that menu was
  // archived.
  const avoided = avoidedNote(stripNonMeals(archived.plan).plan, menu.now.avoid)
  // An empty `avoided` leaves the extra paragraph out of the question. A null would be printed as
  // the word "null".
  const question = `לשחזר את "${nameOf(archived)}"?${avoided && `\n\n${avoided}`}\n\nהתפריט הנוכחי יישמר בארכיון ותוכל לחזור אליו.`
  if (!(await ask(question, { yes: 'שחזר', danger: !!avoided })) || !page.isOpen()) return

  // Read again: an approved proposal may have archived a menu since the card was opened.
  const stored = await page.document.look()
  // Without a fresh archive there is nothing reliable to restore from, so a failed read ends here.
  if (!succeeded(stored, undefined, 'שגיאה בשחזור')) return
  const archive = readMenuArchive(stored.data?.archive)
  const restored = restoredMenu(archive, archived, withTargets(menu), `לפני שחזור · ${date(new Date())}`)
  if (!restored) return toast('שגיאה בשחזור: התפריט כבר לא בארכיון', 'err')
  // There are three outcomes: null means stored, a text is shown as the error, and any other empty
  // answer ends without a notice.
  const why = await storeInstead(menu, restored)
  if (why === null) toast('התפריט שוחזר ✓')
  else if (why) toast(why, 'err')
}
