/** The console's exercise library, which plans, records and the AI use, and its videos. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import {
  EQUIPMENT,
  exercisesFrom,
  exercisesPrompt,
  LEVELS,
  MUSCLE_FILTER,
  MUSCLE_GROUPS,
  MUSCLE_PARTS,
} from '../../../domain/training/exercise-catalogue.ts'
import { bindChange, bindInput, checkField, selectField, textArea, textField } from '../../ui/field.ts'
import { asChoices, type Library, withStored } from './library.ts'
import { exerciseRows } from './lists.ts'
import { videoLink, videos } from './videos.ts'
import { libraryView } from './view.ts'

type Exercise = Tables['exercises']['row']

/**
 * Only a new exercise gets the defaults, the first muscle group and the last level. For a stored
 * row, a null becomes '', so that the form does not present a default as if it had been stored.
 */
const draftOf = (row: Exercise | null) => ({
  name: row?.name ?? '',
  muscle_group: row ? (row.muscle_group ?? '') : MUSCLE_GROUPS[0]!,
  sub_muscle_group: row?.sub_muscle_group ?? '',
  secondary_muscles: row?.secondary_muscles ?? [],
  equipment: row?.equipment ?? '',
  difficulty: row ? (row.difficulty ?? '') : LEVELS.at(-1)!,
  compound: row?.compound ?? false,
  video_url: row?.video_url ?? '',
  description: row?.description ?? '',
})
/**
 * Derived from draftOf, so a field added there reaches the form's types by itself, but it is
 * stored only if values returns it too.
 */
type Draft = ReturnType<typeof draftOf>

/**
 * Describes the library for the shared view. A row passes through draft into the form, fields
 * reports each change through type, and values turns the result into columns.
 */
const exercises: Library<Exercise, Draft> = {
  table: 'exercises',
  rows: exerciseRows,
  title: '💪 מאגר תרגילים',
  one: 'תרגיל',
  many: 'תרגילים',
  none: 'אין תרגילים עדיין',

  // Uses || rather than ??, so an empty group falls under the same heading as null.
  groupOf: ({ muscle_group }) => muscle_group || 'ללא קבוצה',
  tabs: () => MUSCLE_FILTER,

  columns: [
    {
      name: 'תרגיל',
      // Phones have no column for the part of the muscle group, so it stands below the name there.
      cell: ({ name, sub_muscle_group }) => html`
        <b><bdi>${name}</bdi></b>${sub_muscle_group ? html`<small class="only-phone below">${sub_muscle_group}</small>` : nothing}`,
    },
    { name: 'תת-קבוצה', width: '8rem', onlyDesk: true, cell: ({ sub_muscle_group }) => sub_muscle_group },
    { name: 'סרטון', width: '4.5rem', cell: ({ video_url }) => (video_url ? '▶ סרטון' : '—') },
  ],
  // The equipment, the level and the muscles form one list of chips, and empty ones are skipped.
  // Null for the muscles counts as an empty list.
  more: ({ equipment, difficulty, secondary_muscles, compound, description, video_url, name }) => html`
    <p class="row wrap">
      ${[equipment, difficulty, ...(secondary_muscles ?? [])].map((word) => (word ? html`<span class="chip">${word}</span>` : nothing))}
      ${compound ? html`<span class="chip accent">🏆 בשיאי הנבחרת</span>` : nothing}
    </p>
    ${description ? html`<p class="lines" dir="auto">${description}</p>` : nothing}
    ${videoLink(video_url, name)}`,

  named: { label: 'שם תרגיל' },
  draft: draftOf,
  // A new main group clears the part, because the parts on offer belong to the group chosen
  // before. Stored values are taken from the row and not from the draft, so the choices stay the
  // same while the owner picks others. The last level comes first among the choices: A, B, C is
  // offered as C, A, B, in line with the default of a new exercise.
  fields: (draft, type, row) => html`
    ${selectField({
      label: 'קבוצת שריר ראשית',
      value: draft.muscle_group,
      choices: asChoices(withStored(MUSCLE_GROUPS, row?.muscle_group)),
      change: (muscle_group) => type({ muscle_group, sub_muscle_group: '' }),
    })}
    ${selectField({
      label: 'תת-קבוצה',
      choices: [['', '— כללי —'], ...asChoices(partsOf(draft.muscle_group))],
      ...bindChange(draft, 'sub_muscle_group', type),
    })}
    ${secondaryPills(draft, type, row)}
    ${selectField({
      label: 'ציוד',
      choices: [['', '— לא צוין —'], ...asChoices(withStored(EQUIPMENT, row?.equipment))],
      ...bindChange(draft, 'equipment', type),
    })}
    ${selectField({
      label: 'רמת קושי',
      choices: asChoices(withStored([LEVELS.at(-1)!, ...LEVELS.slice(0, -1)], row?.difficulty)),
      ...bindChange(draft, 'difficulty', type),
    })}
    ${checkField({ label: 'תרגיל מורכב (compound) — מופיע בשיאי הנבחרת', ...bindChange(draft, 'compound', type) })}
    ${textField({ label: 'קישור סרטון YouTube (אופציונלי)', type: 'url', ...bindInput(draft, 'video_url', type) })}
    ${textArea({
      label: 'תיאור / טכניקה (אופציונלי)',
      placeholder: 'הסבר על התרגיל...',
      ...bindInput(draft, 'description', type),
    })}`,
  // Reverses draftOf for the optional fields: '' and an empty list become null. The muscles are
  // copied, so the stored values do not share an array with the draft.
  values: ({ muscle_group, difficulty, compound, ...draft }) => ({
    muscle_group,
    sub_muscle_group: draft.sub_muscle_group || null,
    secondary_muscles: draft.secondary_muscles.length ? [...draft.secondary_muscles] : null,
    equipment: draft.equipment || null,
    difficulty,
    compound,
    video_url: draft.video_url || null,
    description: draft.description || null,
  }),

  ai: {
    examples: 'למשל: "6 תרגילי ישבן בכבל"\nאו: "חתירה עם רצועות, פשיטת מרפקים בכבל"',
    prompt: exercisesPrompt,
    read: exercisesFrom,
    readers: 'שיאי הנבחרת, ההצעות בעורך האימונים וה-AI עובדים עם המאגר הזה. מאגר הסרטונים לא יימחק.',
  },
  beside: videos,
}

/**
 * A group that is empty, null or not in the table has no parts, which leaves only the general
 * choice.
 */
const partsOf = (group: string | null | undefined): readonly string[] => MUSCLE_PARTS[group ?? ''] ?? []

/** Keeps the muscles in the order in which they are chosen. */
function secondaryPills(
  { secondary_muscles: chosen }: Draft,
  type: (change: Partial<Draft>) => void,
  row: Exercise | null,
): TemplateResult {
  // Must return a new array: the draft starts with the row's own one, and changing that in place
  // would alter the loaded row. With A and B chosen, pressing A gives B, and pressing it again
  // gives B, A.
  const toggle = (muscle: string) =>
    chosen.includes(muscle) ? chosen.filter((other) => other !== muscle) : [...chosen, muscle]
  // Muscles that the row has but the fixed list lacks get a button too. They come from the row, so
  // one that is switched off stays on screen and can be chosen again.
  const others = (row?.secondary_muscles ?? []).filter((muscle) => !MUSCLE_GROUPS.includes(muscle))
  // The buttons have the type "button", because inside a form a plain one would submit it.
  return html`
    <div class="field" role="group" aria-label="שרירים משניים">
      <span class="label">שרירים משניים (אופציונלי)</span>
      <div class="chips">${[...MUSCLE_GROUPS, ...others].map(
        (muscle) => html`
          <button
            type="button" class="chip" aria-pressed=${chosen.includes(muscle)}
            @click=${() => type({ secondary_muscles: toggle(muscle) })}
          >${muscle}</button>`,
      )}</div>
    </div>`
}

/**
 * Built once, when the module loads. The functions above run only when the view calls them, so
 * they may use partsOf although it is declared after the library.
 */
export const exercisesView = libraryView(exercises)
