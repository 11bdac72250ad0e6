/** Adds many rows at once, listed by the AI. The button that empties the library is here too. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { refusal } from '../../rows/answers.ts'
import { repeatable } from '../../rows/once.ts'
import { untilAnswered } from '../../rows/until-answered.ts'
import { withFiles } from '../../shared/ai/attachments.ts'
import {
  type AiRequestBox,
  buildFrom,
  emptyBox,
  requestBox,
  showMessageIn,
} from '../../shared/ai/request-box.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { ONE_FILE } from '../ai-file.ts'
import { askForList } from '../ask-for-list.ts'
import { wholePage } from '../people.ts'
import { shown } from '../screen.ts'
import type { AnyLibrary, Asked } from './library.ts'

/** What is typed and attached belongs to one opening of the screen. */
const boxOf = recordOf((_opening: object) => emptyBox())

export function aiBox(library: AnyLibrary, ai: Asked, opening: object): TemplateResult {
  // The opening is the key: addWithAi finds the same box by it, with its text, files and message.
  const box = boxOf(opening)
  return html`
    ${requestBox(box, {
      placeholder: `תאר אילו ${library.many} להוסיף...\n${ai.examples}`,
      attach: { label: '📎 צרף רשימה / תמונה', wanted: ONE_FILE },
      button: '✨ הוסף למאגר',
      working: '⏳ עובד...',
      build: buildOf(library),
      run: () => addWithAi(library, ai, opening),
    })}
    ${
      library.rows.of(wholePage)?.length
        ? html`<div class="row"><button class="button bare small" @click=${press(() => reset(library, ai, box))}>🗑 רוקן את המאגר</button></div>`
        : nothing
    }`
}

/**
 * Used both to draw the box and to start the work, so that both name the same build. The table
 * tells the libraries apart.
 */
const buildOf = ({ table }: AnyLibrary) => ({ email: '', kind: table })

async function addWithAi(library: AnyLibrary, ai: Asked, opening: object): Promise<void> {
  const { table, rows, one, many } = library
  const box = boxOf(opening)
  const request = box.text.trim()
  // A file alone is not enough: without words, the AI is not asked.
  if (!request) return showMessageIn(box, 'יש לתאר מה להוסיף', 'err')
  const built = await buildFrom(box, buildOf(library), async (say) => {
    say('Claude בונה רשימה...')
    const content = withFiles(ai.prompt(request), box.files)
    const list = await askForList(null, content)
    if (!list) throw new Error('המודל לא החזיר JSON תקין — נסה שוב')
    const added = ai.read(list)
    if (!added.length) throw new Error('רשימה ריקה')
    // Waits for a connection, because another press would ask for another list.
    const store = repeatable(sb.from(table).insert(added))
    // The insert is made repeatable once, outside this loop, so each round repeats that same
    // insert. The error of each failed round is shown while the loop goes on.
    const answer = await untilAnswered(async () => {
      const answer = await store()
      if (answer.error) say(answer.error.message)
      return answer
    })
    // Loads before the answer is judged, so the list shows what is stored even after a refusal.
    await rows.load(wholePage)
    const why = refusal(answer, 'לא נשמר')
    if (why !== null) throw new Error(why)
    return added.length
  })
  if (!built) return
  const message: [string, 'ok' | 'err'] =
    built.error === null
      ? [`✓ ${counted(built.result, `${one} אחד נוסף`, `${many} נוספו`)}`, 'ok']
      : [`שגיאה: ${built.error}`, 'err']
  showMessageIn(box, ...message)
  // By now another screen may be open, where this box is not visible. The toast brings the result
  // there.
  if (shown.opening !== opening) toast(...message)
}

/**
 * Gives the upper limit for the deletion. With ids 3, 9 and 5 it is 9, so a row that gets id 10
 * while the question is open survives. An empty list gives 0.
 */
const newestOf = (rows: readonly { id: number }[]): number =>
  rows.reduce((most, { id }) => Math.max(most, id), 0)

/** Asks with the current number of rows. Rows that are added elsewhere in the meantime stay. */
async function reset({ table, rows, one, many }: AnyLibrary, ai: Asked, box: AiRequestBox): Promise<void> {
  // A fresh load, because the question states how many rows will be lost and the list on screen
  // may be old. If it fails, nothing is asked or deleted.
  const all = await rows.load(wholePage)
  if (!all) return showMessageIn(box, 'שגיאה: המאגר לא נטען', 'err')
  const lost = counted(
    all.length,
    `${one} אחד יימחק, ואי אפשר להחזיר אותו`,
    `${many} יימחקו, ואי אפשר להחזיר אותם`,
  )
  const question = `לרוקן את המאגר?\n\n${lost}.\n${ai.readers}`
  // Any answer but yes ends here, before the message and the deletion.
  if (!(await ask(question, { yes: 'מחק הכל', no: 'השאר', danger: true }))) return
  showMessageIn(box, `מוחק את כל ה${many}...`, 'busy')
  const { error } = await sb.from(table).delete().lte('id', newestOf(all))
  // Loads after a failure too, so the screen matches what is stored and not what was intended.
  await rows.load(wholePage)
  if (error) showMessageIn(box, `שגיאה: ${error.message}`, 'err')
  else showMessageIn(box, '✓ המאגר אופס בהצלחה', 'ok')
}
