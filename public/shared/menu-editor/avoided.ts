/** The list of what the trainee doesn't eat, and where the menu has it all the same. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { allAvoided, REASONS, reasonIn, reasonOf, wordOf } from '../../../domain/nutrition/avoided-list.ts'
import { typedEntries } from '../../../domain/nutrition/avoided-words.ts'
import { avoidedInMenu, avoidedWarnings, withoutAvoided } from '../../../domain/nutrition/menu-avoided.ts'
import { succeeded } from '../../rows/answers.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { bindInput, formEnd, textField } from '../../ui/field.ts'
import { closeIcon } from '../../ui/icons.ts'
import { openSheet } from '../../ui/sheet.ts'
import { choice } from '../../ui/tabs.ts'
import { isPregnant } from './declared.ts'
import { changeMenu, changePlan, type EditedMenu, foodsOf, isOpen } from './menu.ts'
import { withTakenOut } from './taken-out.ts'

/**
 * Readers see this part only when the list has entries. Users who may edit get it even when the
 * list is empty, because the button for adding the first entry is in it.
 */
export function avoidedFoods(menu: EditedMenu): TemplateResult | typeof nothing {
  const { avoid } = menu.now
  const mayEdit = menu.page.mayEdit()
  if (!avoid.length && !mayEdit) return nothing
  return html`
    <div class="stack menu-avoided">
      <div class="row wrap">
        <span class="quiet">🚫 מחוץ לתפריט:</span>
        ${avoid.map((entry) => chip(menu, entry))}
        ${mayEdit ? html`<button class="chip" @click=${press(() => openAdding(menu))}>+ הוסף</button>` : nothing}
      </div>
      ${avoidedNotes(menu)}
    </div>`
}

/** Says what to look at because of the list, and offers to take those foods out of the menu, or to bring them back. */
export const avoidedNotes = (menu: EditedMenu): TemplateResult[] => [...warnings(menu), ...takenOutNote(menu)]

/**
 * Renders a paragraph for each warning. They come from the filtered plan, so a meal that was just
 * added and is still open without food causes none.
 */
function warnings(menu: EditedMenu): TemplateResult[] {
  const { avoid } = menu.now
  // An open meal without food is still being written.
  const plan = menu.now.plan.filter((meal) => meal.items.length || !isOpen(menu, meal))
  // Only sure matches count here. A warning about a mere possibility is still shown, but without
  // the button, as there would be nothing certain to take out.
  const isHeld = menu.page.mayEdit() && avoidedInMenu(plan, avoid).surely.size > 0
  // The button goes with the first warning only (`index` 0), because one press takes out the
  // matches of the whole menu and not just those of its own line.
  return avoidedWarnings(plan, avoid, foodsOf(menu)).map(
    (text, index) => html`
      <p class="tone warn">
        ${text}
        ${isHeld && !index ? html`<button class="button small" @click=${press(() => takeOut(menu))}>הוצא מהתפריט</button>` : nothing}
      </p>`,
  )
}

/** A line for the save bar, which may be far from the list above. */
export function avoidedInShort({ now }: EditedMenu): TemplateResult | typeof nothing {
  // Names only the sure matches, so this line can be absent while the list above still shows a
  // warning.
  const { surely } = avoidedInMenu(now.plan, now.avoid)
  return surely.size
    ? html`<br><small class="tone warn">⚠️ יש בתפריט: ${[...surely.keys()].join(', ')}</small>`
    : nothing
}

/**
 * Takes the foods out and remembers the names and both plans in `menu.takenOut`, from which
 * `takenOutNote` draws its line and `bringBack` undoes the removal.
 */
function takeOut(menu: EditedMenu): void {
  if (!menu.page.requireEdit()) return
  const { plan: before, avoid } = menu.now
  // The names have to be collected before the plan changes, since afterwards the menu no longer
  // contains these foods.
  const names = [...avoidedInMenu(before, avoid).surely.keys()]
  changePlan(menu, () => withoutAvoided(before, avoid).plan)
  // `before` still holds the old plan, whereas `menu.now.plan` is read again here and gives the
  // changed one. Moving this line above `changePlan` would record the same plan twice.
  update(menu, { takenOut: { names, before, after: menu.now.plan } })
}

const takenOutNote = (menu: EditedMenu): TemplateResult[] =>
  menu.takenOut && menu.page.mayEdit()
    ? [
        html`
          <p class="quiet">
            הוסרו מהתפריט: ${menu.takenOut.names.join(', ')}
            <button class="button small" @click=${press(() => bringBack(menu))}>בטל</button>
          </p>`,
      ]
    : []

/**
 * Works on the current plan and not simply on `before`, so that `withTakenOut` can take account of
 * edits made since the removal. Clearing `takenOut` then removes the note and its undo button.
 */
function bringBack(menu: EditedMenu): void {
  if (!menu.takenOut || !menu.page.requireEdit()) return
  const { takenOut } = menu
  changePlan(menu, (plan) => withTakenOut(plan, takenOut))
  update(menu, { takenOut: null })
}

const chip = (menu: EditedMenu, entry: string) =>
  menu.page.mayEdit()
    ? html`<button class="chip" aria-label=${`מותר שוב: ${entry}`} @click=${press(() => allow(menu, entry))}>${entry} ${closeIcon}</button>`
    : html`<span class="chip">${entry}</span>`

const ALLOWS = 'מעכשיו ה-AI וההצעות יוכלו להכניס את זה לתפריט.'
const COMES_BACK =
  'בהצהרת הבריאות מסומן היריון. לכן ה-AI יוציא את זה שוב מכל תפריט שיבנה, עד שתיחתם הצהרה חדשה.'

/**
 * Takes an entry off the list after a question. The question depends on whether the entry has to
 * do with pregnancy and on what the trainee has declared.
 */
async function allow(menu: EditedMenu, entry: string): Promise<void> {
  const { pregnancy } = REASONS
  // Either sign is enough: the reason given in the entry, or the word itself being the one that
  // stands for pregnancy.
  const isOfPregnancy = reasonIn(reasonOf(entry)) === pregnancy || wordOf(entry) === pregnancy.food
  // The declaration is read only for such entries. For others `declared` stays null, which passes
  // the next check and leads to the ordinary question.
  const declared = isOfPregnancy ? await isPregnant(menu.page.document.whose.email) : null
  if (declared && !succeeded(declared)) return
  const question = `להחזיר לתפריט: ${wordOf(entry)}?\n${declared?.data ? COMES_BACK : ALLOWS}`
  if (!(await ask(question, { yes: 'מותר שוב', danger: true })) || !menu.page.isOpen()) return
  // Compares whole entries and not just their words, so the same food listed with another reason
  // stays on the list.
  changeMenu(menu, (now) => ({ ...now, avoid: now.avoid.filter((other) => other !== entry) }))
}

const ALLERGY = 'אלרגיה או רגישות'

/**
 * The sheet's fields and `add` share `typed`. Nothing reaches the menu until `add` accepts the
 * input.
 */
function openAdding(menu: EditedMenu): void {
  // A `reason` of null means that none was chosen yet, while an empty text is the choice "לא
  // אוכל". Testing for falsiness would confuse the two. `isTried` holds the error texts back until
  // the first attempt to submit.
  const typed = { word: '', reason: null as string | null, isTried: false }
  const entries = () => typedEntries(typed.word, typed.reason ?? '', foodsOf(menu))
  /** An allergy takes far more out of AI menus than a dislike, so none is assumed. "בהיריון" says it itself. */
  const lacksReason = () => typed.reason === null && !reasonIn(typed.word)
  const add = async () => {
    const added = entries()
    // The sheet stays open with what was typed, and setting `isTried` makes the missing word or
    // reason visible.
    if (!added.length || lacksReason()) return update(typed, { isTried: true })
    await sheet.close()
    // The page may have been closed while the sheet was closing. The entries are merged into the
    // list as it is now, not as it was when the sheet opened.
    if (menu.page.isOpen()) changeMenu(menu, (now) => ({ ...now, avoid: allAvoided(now.avoid, added) }))
  }
  const sheet = openSheet(
    { title: '🚫 מחוץ לתפריט' },
    () => html`
      <form class="stack" novalidate @submit=${press(add)}>
        ${textField({
          label: 'מזון או סוג תזונה',
          placeholder: 'למשל: אגוזים',
          autofocus: true,
          maxLength: 60,
          error: typed.isTried && !entries().length ? 'כתוב שם של מזון' : null,
          ...bindInput(typed, 'word'),
        })}
        ${choice({
          label: 'למה?',
          chosen: typed.reason,
          choices: [
            [ALLERGY, ALLERGY],
            ['', 'לא אוכל'],
          ],
          choose: (reason) => update(typed, { reason }),
        })}
        ${formEnd(() => sheet.close(), 'הוסף', typed.isTried && lacksReason() ? 'בחר סיבה' : null)}
      </form>`,
  )
}
