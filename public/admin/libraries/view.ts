/** The screen that all libraries share: ways to add rows, and a table to search, edit and delete them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import { nameKey } from '../../../domain/training/exercise-library.ts'
import { sb } from '../../backend.ts'
import { refusal } from '../../rows/answers.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { searchField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { deleteIcon, editIcon } from '../../ui/icons.ts'
import { lineTable } from '../../ui/line-table.ts'
import { empty } from '../../ui/loading.ts'
import { recordOf } from '../../ui/sections.ts'
import { tabs } from '../../ui/tabs.ts'
import { toast } from '../../ui/toast.ts'
import { wholePage } from '../people.ts'
import { aiBox } from './ai.ts'
import { openForm } from './form.ts'
import { inGroups, type Library } from './library.ts'
import './libraries.css'

/**
 * Serves as both the label and the value of the first tab, so no group may have this name:
 * choosing it would show every row.
 */
const ALL = 'הכל'
/** Lines shown at first, and added by each press on "more". */
const STEP = 100

/**
 * Runs once for a library and returns the function that draws it. That function runs again for
 * each redraw, so whatever must last, such as the tab and the search, lives in `stateOf` under the
 * opening. Drawing goes from the loaded rows through the filter and the groups to the lines.
 */
export function libraryView<Row extends { id: number; name: string }, Draft extends { name: string }>(
  library: Library<Row, Draft>,
): (opening: object) => TemplateResult {
  // `groupOf` and `groupName` are called without their object, so a library must not use `this` in
  // them.
  const { rows, one, many, groupOf, groupName = (group: string) => group } = library

  /** Each opening reloads the table. */
  const stateOf = recordOf((_opening: object) => {
    // Loading here and not in the drawing function keeps redraws from sending requests.
    void rows.load(wholePage)
    return { tab: ALL, find: '', most: STEP, opened: null as number | null }
  })
  type State = ReturnType<typeof stateOf>

  /** The text by which a row is found. It is computed once, because rows are replaced, never changed. */
  const keyOf = recordOf(({ name }: Row) => nameKey(name))

  const edit = (row: Row) => openForm(library, row)

  // A deleted row leaves the list at once, before the reload. The reload also follows a failure,
  // because the row may already have been deleted elsewhere and should then disappear here too.
  async function remove({ id, name }: Row): Promise<void> {
    if (!(await ask(`למחוק ${one} זה?\n\n${name}`, { yes: 'מחק', no: 'השאר', danger: true }))) return
    const answer = await sb.from(library.table).delete().eq('id', id).returning('id')
    if (refusal(answer, '') === null) {
      rows.change(wholePage, (now) => now.filter((row) => row.id !== id))
      toast(`${one} נמחק`)
    } else toast('שגיאה במחיקה', 'err')
    await rows.load(wholePage)
  }

  /** A new search covers all groups. A tab then narrows it. */
  const search = (state: State): TemplateResult =>
    searchField({
      label: `חיפוש ${one}`,
      value: state.find,
      // `state.find` is still the previous text here. Going from an empty field to "a" therefore
      // returns to all groups, while going from "a" to "ab" keeps a tab chosen in between.
      input: (find) => update(state, { find, most: STEP, tab: state.find ? state.tab : ALL }),
    })

  function tabRow(state: State, all: readonly Row[]): unknown {
    const offered = library.tabs?.(all)
    if (!offered) return nothing
    // Deleting the last row of the chosen group takes that group out of `offered`. Its tab is
    // added back, because the table is still narrowed to it and the owner must see why it is
    // empty.
    const shown = state.tab === ALL || offered.includes(state.tab) ? offered : [...offered, state.tab]
    return tabs({
      label: `סוגי ${many}`,
      chosen: state.tab,
      choices: [[ALL, ALL], ...shown.map((group) => [group, groupName(group)] as const)],
      // Another tab starts again at the first lines, whatever was unfolded before.
      choose: (tab) => update(state, { tab, most: STEP }),
    })
  }

  function table(state: State, all: readonly Row[]): unknown {
    // Each word must occur somewhere in the row's key, in any order, so "breast chi" finds
    // "chicken breast". An empty search gives no words, and every row passes.
    const words = nameKey(state.find).split(/\s+/).filter(Boolean)
    const found = all.filter(
      (row) =>
        (state.tab === ALL || groupOf(row) === state.tab) && words.every((word) => keyOf(row).includes(word)),
    )
    // Three cases: a search without results says so, an empty group or library shows the library's
    // own text, and only a wholly empty library adds the hint on how to fill it.
    if (!found.length)
      return empty({
        text: words.length ? `לא נמצאו ${many}` : library.none,
        icon: library.title.split(' ')[0],
        more: all.length ? undefined : `הוסף ${one} ידנית${library.ai ? ', או רשימה שלמה עם AI' : ''}`,
      })
    // Groups are formed before the lines are cut, so that the limit follows the order on screen
    // and may end in the middle of a group.
    const groups = inGroups(found, groupOf, library.order)
    const lines = groups.flatMap(([, rows]) => rows)
    // A heading hangs on the first row object of its group, and `lineTable` asks for it row by
    // row. Its number counts the whole group among the rows found, including lines not yet shown.
    const headings = new Map(
      groups.map(([group, rows]) => [rows[0], `${groupName(group)} (${number(rows.length)})`]),
    )
    // With 250 rows found and 100 shown, 150 are left and the button offers 100 of 150. After a
    // press 50 are left, and it offers 50 of 50.
    const left = lines.length - state.most
    return html`
      ${lineTable<Row, number>({
        columns: library.columns,
        rows: left > 0 ? lines.slice(0, state.most) : lines,
        keyOf: ({ id }) => id,
        opened: state.opened,
        open: (opened) => update(state, { opened }),
        heading: (row) => headings.get(row),
        tools: (row) => html`
          <button class="button bare icon" title="ערוך" aria-label=${`ערוך: ${row.name}`} @click=${() => edit(row)}>${editIcon}</button>
          <button class="button bare icon" title="מחק" aria-label=${`מחק: ${row.name}`} @click=${press(() => remove(row))}>${deleteIcon}</button>`,
        body: (row) => html`
          ${library.more(row)}
          <div class="buttons only-phone">
            <button class="button" @click=${() => edit(row)}>ערוך</button>
            <button class="button bare danger" @click=${press(() => remove(row))}>מחק</button>
          </div>`,
      })}
      ${
        left > 0
          ? html`<button class="button bare" @click=${() => update(state, { most: state.most + STEP })}>עוד ${number(Math.min(left, STEP))} מתוך ${number(left)}</button>`
          : nothing
      }`
  }

  return (opening) => {
    // The first call for an opening also starts the load, so it comes before `rows.view` below,
    // which draws what that load brings. An empty library gets no search field or tabs, only the
    // table's message.
    const state = stateOf(opening)
    return html`
      <section class="card library" id=${library.table}>
        <header class="head">
          <h2>${library.title}</h2>
          <button class="button small" @click=${() => openForm(library, null)}>+ הוסף ${one}</button>
        </header>
        ${library.note ? html`<p class="quiet">${library.note}</p>` : nothing}
        ${
          library.ai
            ? html`
              <div class="surface">
                ${fold({
                  id: `${library.table}-ai`,
                  level: 3,
                  icon: '✨',
                  title: `הוסף ${many} עם AI`,
                  body: () => aiBox(library, library.ai!, opening),
                })}
                ${library.beside?.(opening) ?? nothing}
              </div>`
            : nothing
        }
        ${rows.view(
          wholePage,
          'המאגר לא נטען',
          (all) => html`${all.length ? [search(state), tabRow(state, all)] : nothing}${table(state, all)}`,
          6,
        )}
      </section>`
  }
}
