/** On a coach's card: how the coach came to the platform, and who brought them. One button saves both. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { COACH_CHANNELS, channelOf, UNKNOWN_CHANNEL } from '../../../domain/acquisition.ts'
import { nameOf } from '../../../domain/address.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { selectField } from '../../ui/field.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, changeCoach, coachList } from '../people.ts'
import { loadReferredOnce } from '../sponsors/sponsors.ts'

/**
 * The editor below, the coach's card and the statistics all get a coach's channel here, so they
 * agree on it. The answer depends on the whole list of coaches and on the referrals, not on the
 * coach's own row alone.
 */
export const coachChannel = (coach: Coach) => channelOf(coach, coachList(), loadReferredOnce())

/**
 * The cast only satisfies the type checker. Null, or a source that has no entry in COACH_CHANNELS,
 * ends as UNKNOWN_CHANNEL, and the statistics rely on that to find coaches without a known
 * channel.
 */
export const channelName = (source: string | null): string =>
  COACH_CHANNELS[source as keyof typeof COACH_CHANNELS] ?? UNKNOWN_CHANNEL

/**
 * Undefined means that the owner hasn't chosen yet, while null is a choice: "not specified".
 * Merging the two would make it impossible to clear a channel.
 */
const chosenOn = recordOf((_opening: object) => ({
  source: undefined as string | null | undefined,
  ref: null as string | null,
}))

export function channelEditor(coach: Coach, opening: object): TemplateResult {
  const known = coachChannel(coach)
  const chosen = chosenOn(opening)
  const isChosen = chosen.source !== undefined
  const source = isChosen ? chosen.source! : known.source
  const ref = isChosen ? chosen.ref : known.ref
  // Writes both fields, starting from what is shown. If a derived channel is 'friend' and the
  // owner picks only the person, 'friend' is stored along with the person; otherwise source would
  // stay undefined and the pick would be ignored.
  const choose = (change: { source?: string | null; ref?: string | null }) =>
    update(chosen, { source, ref, ...change })
  // Sponsors are picked from the presenters. For the other channels, the coach and anyone without
  // an approved role are left out.
  const people = coachList().filter((other) =>
    source === 'sponsor'
      ? other.is_presenter
      : other.email !== coach.email && other.role && other.role !== 'pending',
  )
  return html`
    <div class="stack">
      ${selectField<string | null>({
        label: 'דרך הגעה:',
        value: source,
        choices: [[null, '— לא צוין —'], ...Object.entries(COACH_CHANNELS)],
        change: (source) => choose({ source, ref: null }), // another channel has another person
      })}
      ${
        source === 'sponsor' || source === 'friend'
          ? selectField<string | null>({
              label: source === 'sponsor' ? 'ספונסר' : 'מי הזמין',
              value: ref,
              choices: [
                [null, source === 'sponsor' ? '— איזה ספונסר? —' : '— מי הזמין? —'],
                ...people.map((person) => [person.email, nameOf(person)] as const),
              ],
              change: (ref) => choose({ ref }),
            })
          : nothing
      }
      ${known.isDerived && !isChosen ? html`<small class="quiet">(זוהה אוטומטית — בחר כדי לקבע)</small>` : nothing}
      ${
        isChosen || known.isDerived
          ? html`<button class="button" @click=${press(() => saveCoachAcq(coach, opening, source, ref))}>שמור דרך הגעה</button>`
          : nothing
      }
    </div>`
}

async function saveCoachAcq(
  coach: Coach,
  opening: object,
  source: string | null,
  ref: string | null,
): Promise<void> {
  // A person belongs only to these two channels, so saving another one also clears a person stored
  // earlier.
  const change = { acq_source: source, acq_ref: source === 'sponsor' || source === 'friend' ? ref : null }
  const answer = await sb.from('coaches').update(change).eq('id', coach.id).returning('email')
  if (!succeeded(answer, 'לא נשמר')) return
  // Reached only after a successful save: a failed one keeps the choice for another try. With
  // undefined the editor shows the coach's own data again, so the leftover ref no longer matters.
  chosenOn(opening).source = undefined
  changeCoach(coach.email, change)
  toast('✓ דרך הגעה נשמרה')
}
