/** Statistics on how coaches and trainees came to the platform, and who brought whom. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { TRAINEE_CHANNELS, UNKNOWN_CHANNEL } from '../../../domain/acquisition.ts'
import { nameOf } from '../../../domain/address.ts'
import { counted, number } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { changed } from '../../ui/draw.ts'
import { bar } from '../../ui/progress.ts'
import { recordOf } from '../../ui/sections.ts'
import { coachNamed } from '../find.ts'
import { type Coach, coaches, coachList, wholePage } from '../people.ts'
import { referred } from '../sponsors/sponsors.ts'
import './channels.css'
import { channelName, coachChannel } from './coach-channel.ts'

/**
 * The trainees' card only counts channels, so this one column is enough.
 */
const trainees = reading((_opening: object) => sb.from('clients').select('acq_source'))
/**
 * The view calls this on every draw, and the record kept for the opening makes the loading start
 * once. Nothing waits for the promise: the views below show how each reading stands.
 */
const loadOnce = recordOf(
  (opening: object) => void Promise.all([trainees.load(opening), referred.load(wholePage)]),
)

/**
 * The two cards depend on different readings, so one can show its figures while the other is
 * loading or has failed. The coaches' card nests two views because a coach's channel can't be
 * worked out before both the coaches and the referrals are there.
 */
export function channelsView(opening: object): TemplateResult {
  loadOnce(opening)
  return html`
    <div class="stack" id="channels">
      <section class="card">
        <h2>📊 דרכי הגעה — מאמנים</h2>
        ${coaches.view(wholePage, 'המאמנים לא נטענו', () => referred.view(wholePage, 'ההפניות לא נטענו', ofCoaches))}
      </section>
      <section class="card">
        <h2>📊 דרכי הגעה — מתאמנים</h2>
        ${trainees.view(opening, 'המתאמנים לא נטענו', ofTrainees)}
      </section>
    </div>`
}

/**
 * Each figure here is a share of the working coaches. Those without a role or still pending are
 * missing from the total as well as from the channels.
 */
function ofCoaches(): TemplateResult {
  const working = coachList().filter(({ role }) => role && role !== 'pending')
  // Null asks for the coaches without a known channel. It compares names instead of testing for
  // null, so a stored source that COACH_CHANNELS doesn't list is counted there too and doesn't
  // vanish from the statistics.
  const by = (source: string | null) =>
    working.filter((coach) => {
      const found = coachChannel(coach).source
      return source ? found === source : channelName(found) === UNKNOWN_CHANNEL
    })
  return html`
    <p class="quiet">${counted(working.length, 'מאמן פעיל אחד', 'מאמנים פעילים')}</p>
    ${channel('friend', by('friend'), working.length, (coaches) => broughtBy(coaches, 'טופ 10 מאמנים שהזמינו', 'אין הפניות מאמנים עדיין', 10))}
    ${channel('sponsor', by('sponsor'), working.length, (coaches) => broughtBy(coaches, 'ספונסר', 'אין הגעות דרך ספונסרים עדיין'))}
    ${channelBar('ads', channelName('ads'), by('ads').length, working.length, html`<span class="detail"></span>`)}
    ${channel(null, by(null), working.length, (coaches) =>
      coaches.length ? coaches.map(nameOf).join(' · ') : 'הכול משויך ✓',
    )}`
}

function ofTrainees(rows: readonly { acq_source: string | null }[]): TemplateResult {
  // Null counts the rows whose source is missing or not listed in TRAINEE_CHANNELS. Object.hasOwn
  // looks only at the table's own keys, so a stored word such as "constructor" isn't taken for a
  // channel.
  const count = (source: string | null) =>
    rows.filter(({ acq_source }) =>
      source ? acq_source === source : !Object.hasOwn(TRAINEE_CHANNELS, acq_source ?? ''),
    ).length
  return html`
    <p class="quiet">${counted(rows.length, 'מתאמן אחד', 'מתאמנים')} · נקבע ע"י המאמן בכרטיס המתאמן</p>
    ${Object.entries(TRAINEE_CHANNELS).map(([source, name]) => channelBar(source, name, count(source), rows.length))}
    ${channelBar(null, UNKNOWN_CHANNEL, count(null), rows.length)}`
}

/**
 * Multiplying by 1000 and dividing by 10 keeps one decimal: 1 of 3 gives 333 and then 33.3%. Each
 * share is rounded by itself, so three equal ones add up to 99.9%. An empty list gives 0% instead
 * of dividing by zero.
 */
const share = (count: number, total: number): string =>
  `${total ? Math.round((count / total) * 1000) / 10 : 0}%`

/** A channel has the same colour in both lists. */
const TONES: Readonly<Record<string, string>> = {
  friend: 'good',
  sponsor: 'gold',
  ads: 'cold',
  instagram: 'accent',
  gym: 'plum',
}

/**
 * The label, the count and the bar are drawn from the same numbers. For an empty list the bar gets
 * 1 as its maximum, so it is never given a range of zero.
 */
function channelBar(
  source: string | null,
  label: string,
  count: number,
  total: number,
  toggle: unknown = nothing,
): TemplateResult {
  const tone = TONES[source ?? ''] ?? 'unknown'
  return html`
    <div class="stack tight">
      <p class="row"><span class="grow">${label}</span><b class=${`num tone ${tone}`}>${number(count)}</b> <small class="quiet">(${share(count, total)})</small>${toggle}</p>
      ${bar({ label, value: count, max: total || 1, tone })}
    </div>`
}

/** Channels that are expanded to show their coaches. */
const opened = new Set<string | null>()

/**
 * Calls `detail` only while the channel is open, so a closed one costs no grouping. The open state
 * is kept in the module and not in the opening, so it outlasts a single visit to this view.
 */
function channel(
  source: string | null,
  coaches: readonly Coach[],
  total: number,
  detail: (coaches: readonly Coach[]) => unknown,
): TemplateResult {
  const isOpen = opened.has(source)
  const toggle = () => {
    // Set.delete returns false if the channel wasn't in the set, and then it is added: one line
    // both opens and closes. Null works as a key like any other.
    if (!opened.delete(source)) opened.add(source)
    // The set is a plain one, so a change to it has to be announced for the page to be drawn
    // again.
    changed()
  }
  return html`
    ${channelBar(
      source,
      channelName(source),
      coaches.length,
      total,
      html`<button class="button bare detail" aria-expanded=${isOpen} @click=${toggle}>${isOpen ? '▲ סגור' : '▼ פירוט'}</button>`,
    )}
    ${isOpen ? html`<div>${detail(coaches)}</div>` : nothing}`
}

/** Groups coaches by who brought them, largest group first. */
function broughtBy(
  coaches: readonly Coach[],
  heading: string,
  none: string,
  most = Number.POSITIVE_INFINITY,
): unknown {
  if (!coaches.length) return html`<p class="quiet">${none}</p>`
  // The key is the address of whoever brought the coach. Coaches for whom nobody is known share
  // the null key, and that group takes a place in the ranking like the others.
  const groups = new Map<string | null, Coach[]>()
  for (const coach of coaches) {
    const { ref } = coachChannel(coach)
    groups.set(ref, [...(groups.get(ref) ?? []), coach])
  }
  // The sort is stable, so groups of equal size stay in the order in which they were first met:
  // sizes 2, 5, 5 become 5, 5, 2. Cut only after sorting, or a large group that was met late could
  // be lost.
  const sorted = [...groups].sort(([, one], [, other]) => other.length - one.length).slice(0, most)
  return html`
    <p class="quiet">${heading}</p>
    <ol class="list">${sorted.map(
      ([ref, referrals], index) => html`
      <li class="item">
        <span class=${`num ${index ? 'quiet' : 'tone gold'}`}>${index + 1}</span>
        <span class="text"><b><bdi>${coachNamed(ref) ?? ref ?? 'לא שויך'}</bdi></b><small><bdi>${referrals.map(nameOf).join(' · ')}</bdi></small></span>
        <b class="num">${referrals.length}</b>
      </li>`,
    )}</ol>`
}
