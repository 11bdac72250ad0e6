/** The coach's name, phone and email address. The coach signs in with the address, and stored rows refer to it. */
import { html, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { changePerson } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { adminCall } from '../../../session/session.ts'
import { changedFields } from '../../../shared/profile/changed-fields.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

interface Person {
  name: string | null
  phone: string | null
}

/** Loaded apart from the branding, so that saving one form never touches what is typed in the other. */
const people = reading((_opening: object) =>
  sb.from('coaches').select('name,phone').eq('email', panel.coachEmail).one(),
)
export const loadPerson = people.load

const typedIn = recordOf((person: Person) => ({
  name: person.name ?? '',
  phone: person.phone ?? '',
  email: panel.coachEmail,
}))

/** Whether the form has unsaved changes. */
export function hasPersonalChanges(opening: object): boolean {
  const person = people.of(opening)
  if (!person) return false
  const { name, phone, email } = typedIn(person)
  return name !== (person.name ?? '') || phone !== (person.phone ?? '') || email !== panel.coachEmail
}

/** `saved` is called after a save. */
export const personalDetails = (opening: object, saved: () => unknown): TemplateResult =>
  fold({
    id: 'personal-details',
    icon: '👤',
    title: 'פרטים אישיים',
    summary: people.gist(opening, ({ name }) => html`<bdi>${name}</bdi>`),
    body: () =>
      people.view(opening, 'הפרטים לא נטענו', (person) =>
        form(person, () => Promise.all([people.load(opening), saved()])),
      ),
  })

function form(person: Person, saved: () => unknown): TemplateResult {
  const typed = typedIn(person)
  const type = (change: Partial<typeof typed>) => {
    Object.assign(typed, change)
    changed()
  }
  return html`
    <form class="stack" novalidate @submit=${press(async () => (await saveCoachPersonalInfo(person, typed)) && saved())}>
      ${textField({
        label: 'שם מלא / שם עסק',
        placeholder: 'שם המאמן / העסק',
        maxLength: 60,
        value: typed.name,
        input: (name) => type({ name }),
      })}
      ${textField({
        label: 'מספר טלפון',
        type: 'tel',
        placeholder: '050-0000000',
        maxLength: 20,
        value: typed.phone,
        input: (phone) => type({ phone }),
      })}
      ${textField({
        label: 'כתובת מייל (לכניסה למערכת)',
        type: 'email',
        placeholder: 'coach@example.com',
        maxLength: 120,
        hint: '⚠ שינוי מייל מצריך אישור',
        value: typed.email,
        input: (email) => type({ email }),
      })}
      <button class="button">💾 שמור פרטים אישיים</button>
    </form>`
}

/** Changes the email address first. The coach's rows then have the new one, so name and phone are saved under it. */
async function saveCoachPersonalInfo(person: Person, typed: Person & { email: string }): Promise<boolean> {
  if (!requireEdit()) return false
  const name = typed.name!.trim()
  const phone = typed.phone!.trim() || null
  const change = changedFields(['name', 'phone'], person, { name, phone })
  const email = storedAddress(typed.email)
  const former = panel.coachEmail
  const fail = (text: string) => {
    toast(text, 'err')
    return false
  }
  if (!name) return fail('יש להזין שם')
  if (email && !isAddress(email)) return fail('כתובת מייל לא תקינה')
  if (email && email !== former) {
    const question = `שינוי מייל כניסה מ-${former} ל-${email}\nהשינוי ישפיע על כל הנתונים. האם להמשיך?`
    if (!(await ask(question, { yes: 'המשך', no: 'ביטול', danger: true }))) return false
    const { error } = await adminCall({ action: 'rename_email', old_email: former, new_email: email })
    if (error) return fail(`שגיאה: שגיאת Auth: ${error}`)
  }
  if (Object.keys(change).length) {
    const answer = await changePerson('coaches', email || former, change)
    if (!accepted(answer)) return false
    const [stored] = answer.data
    Object.assign(panel, { coachName: stored!.name ?? '', coachPhone: stored!.phone })
  }
  toast('✓ פרטים נשמרו')
  return true
}
