/** The coach's name, phone and email address. The coach signs in with the address, and stored rows refer to it. */
import { html, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { editing } from '../../../rows/editing.ts'
import { changePerson } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { adminCall } from '../../../session/session.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { bindInput, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

interface Person {
  name: string | null
  phone: string | null
  email: string
}

/** Loaded apart from the branding, so that saving one form never touches what is typed in the other. */
const people = reading((_opening: object) =>
  sb.from('coaches').select('name,phone,email,updated_at').eq('email', panel.coachEmail).one(),
)
export const loadPerson = people.load

/**
 * Typed values are compared in the form in which they would be stored, so added spaces don't count
 * as a change. An emptied phone becomes null. An emptied name stays an empty string, which the
 * save then refuses. An address that `storedAddress` gives nothing for counts as the one the form
 * opened with.
 */
const person = editing(people, ({ name, phone, email }): Person => ({ name, phone, email }), {
  asStored: ({ name, phone, email }, opened) => ({
    name: name?.trim() ?? null,
    phone: phone?.trim() || null,
    email: storedAddress(email) || opened.email,
  }),
})

export const hasPersonalChanges = person.isTyped

/** `saved` is called after a save. */
export const personalDetails = (opening: object, saved: () => unknown): TemplateResult =>
  fold({
    id: 'personal-details',
    icon: '👤',
    title: 'פרטים אישיים',
    summary: people.gist(opening, ({ name }) => html`<bdi>${name}</bdi>`),
    // The row passed by `view` is ignored, because the form shows the draft. After a save both the
    // person and the branding are read again, since both hold the name.
    body: () =>
      people.view(opening, 'הפרטים לא נטענו', () =>
        form(opening, () => Promise.all([people.load(opening), saved()])),
      ),
  })

/**
 * `novalidate` turns off the browser's own checks, so that the messages of the save function
 * appear instead. `saved` runs only if that function returns true.
 */
function form(opening: object, saved: () => unknown): TemplateResult {
  const { typed } = person.draft(opening)!
  const type = (change: Partial<Person>) => person.type(opening, change)
  return html`
    <form class="stack" novalidate @submit=${press(async () => (await saveCoachPersonalInfo(opening)) && saved())}>
      ${textField({ label: 'שם מלא / שם עסק', placeholder: 'שם המאמן / העסק', maxLength: 60, ...bindInput(typed, 'name', type) })}
      ${textField({ label: 'מספר טלפון', type: 'tel', placeholder: '050-0000000', maxLength: 20, ...bindInput(typed, 'phone', type) })}
      ${textField({
        label: 'כתובת מייל (לכניסה למערכת)',
        type: 'email',
        placeholder: 'coach@example.com',
        maxLength: 120,
        hint: '⚠ שינוי מייל מצריך אישור',
        ...bindInput(typed, 'email', type),
      })}
      <button class="button">💾 שמור פרטים אישיים</button>
    </form>`
}

async function saveCoachPersonalInfo(opening: object): Promise<boolean> {
  if (!requireEdit()) return false
  // The address is split off because it is changed through an admin call, while name and phone are
  // plain columns.
  const { email: typed, ...columns } = person.changes(opening)
  // If the address wasn't changed, `typed` is undefined and so is `email`, which leads to the
  // plain save below.
  const email = typed !== panel.coachEmail && typed // another tab may have changed it already
  const fail = (text: string) => {
    toast(text, 'err')
    return false
  }
  // Checks the draft and not the changes, which lack a name that wasn't touched.
  if (!person.draft(opening)!.typed.name?.trim()) return fail('יש להזין שם')
  if (email) {
    if (!isAddress(email)) return fail('כתובת מייל לא תקינה')
    const question = `שינוי מייל כניסה מ-${panel.coachEmail} ל-${email}\nהשינוי ישפיע על כל הנתונים. האם להמשיך?`
    if (!(await ask(question, { yes: 'המשך', no: 'ביטול', danger: true }))) return false
    // Name and phone travel with the new address in one call, so nothing has to be written under
    // the old one.
    const move = { old_email: panel.coachEmail, new_email: email }
    const { error } = await adminCall({ action: 'rename_email', ...move, ...columns })
    if (error) return fail(`שגיאה: שגיאת Auth: ${error}`)
  } else if (Object.keys(columns).length) {
    if (!accepted(await changePerson('coaches', panel.coachEmail, columns))) return false
  }
  // Reached only after a successful save, or when there was nothing to save. A falsy `email`
  // spreads to nothing and keeps the known address.
  people.change(opening, (known) => ({ ...known, ...columns, ...(email && { email }) }))
  const { name, phone } = people.of(opening)!
  Object.assign(panel, { coachName: name ?? '', coachPhone: phone })
  toast('✓ פרטים נשמרו')
  return true
}
