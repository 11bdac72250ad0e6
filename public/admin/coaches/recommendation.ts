/** On a coach's card: the place on the list of coaches whom the owner recommends to self-serve trainees. */
import { html, type TemplateResult } from 'lit-html'
import { internationalPhone } from '../../../domain/phone.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { bindInput, numberField, textField } from '../../ui/field.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, changeCoach } from '../people.ts'

/** Only what the owner has typed, so that saving doesn't undo a change made on another page. */
type Typed = Partial<Pick<Coach, 'recommended_rank' | 'recommended_note'>>
/**
 * Starts empty, and a key appears once its field is typed in. The presence of a key, not its
 * value, decides what is sent.
 */
const typedOn = recordOf((_opening: object): Typed => ({}))

export const recommendation = ({ recommended_rank }: Coach): string =>
  recommended_rank === null ? 'לא ברשימה' : `מקום ${recommended_rank}`

/**
 * The button stays disabled until something is typed. Typing the saved value again counts as typed
 * too, because nothing compares it with the row.
 */
export function recommendationEditor(coach: Coach, opening: object): TemplateResult {
  const typed = typedOn(opening)
  // A copy with the typed fields laid over the coach's, so the coach's row stays as it is until
  // the save succeeds. A typed null also wins, which is how a coach can leave the list.
  const shown = { ...coach, ...typed }
  const type = (change: Typed) => update(typed, change)
  return html`
    <form class="stack" novalidate @submit=${press(() => saveRecommendation(coach, typed))}>
      ${
        internationalPhone(coach.phone)
          ? html`<p class="quiet">מתאמנים עצמאיים רואים את הרשימה, עם כפתור לשיחה עם המאמן.</p>`
          : html`<p class="tone warn">⚠️ אין למאמן מספר טלפון, ולכן ליד שמו לא יופיע כפתור לשיחה. הוא יכול להוסיף מספר במסך המיתוג שלו.</p>`
      }
      ${numberField({
        label: 'מקום ברשימה',
        whole: true,
        min: 1,
        hint: 'המספר הנמוך מופיע ראשון. ריק: לא ברשימה.',
        ...bindInput(shown, 'recommended_rank', type),
      })}
      ${textField({
        label: 'שורה על המאמן',
        placeholder: 'למשל: מתמחה בירידה במשקל',
        maxLength: 200,
        ...bindInput(shown, 'recommended_note', type),
      })}
      <button class="button" ?disabled=${!Object.keys(typed).length}>שמור המלצה</button>
    </form>`
}

async function saveRecommendation(coach: Coach, typed: Typed): Promise<void> {
  // A snapshot, because the owner can go on typing while the request is under way.
  const change = { ...typed }
  const answer = await sb.from('coaches').update(change).eq('id', coach.id).returning('email')
  if (!succeeded(answer, 'לא נשמר')) return
  // Forgets only what was saved. If rank 2 was sent and the owner has typed 3 since, the 3 stays
  // and can still be saved, while an unchanged note is dropped.
  for (const name of ['recommended_rank', 'recommended_note'] as const)
    if (typed[name] === change[name]) delete typed[name]
  // Takes the snapshot and not `typed`, so the list shows what the database has accepted.
  changeCoach(coach.email, change)
  toast('✓ ההמלצה נשמרה')
}
