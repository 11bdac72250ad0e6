/** All coaches: those waiting for approval first, then a table whose lines open to a card. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { nameOf } from '../../../domain/address.ts'
import { counted, number } from '../../../domain/numbers.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import { searchField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { lineTable } from '../../ui/line-table.ts'
import { listRow } from '../../ui/list-row.ts'
import { skeleton } from '../../ui/loading.ts'
import { recordOf } from '../../ui/sections.ts'
import { whenNear } from '../../ui/when-near.ts'
import { findCoaches } from '../find.ts'
import { listFailed } from '../list-failed.ts'
import { type Coach, coaches, coachList, countOf, wholePage } from '../people.ts'
import { reloadButton } from '../reload-button.ts'
import { freelancerCards } from '../requests/freelancers.ts'
import { requestCount, tokenRequestRows } from '../requests/tokens.ts'
import { freelancers, tokenRequests, waitingFreelancers } from '../requests/waiting.ts'
import { noCoachYet, openAddCoachModal } from './add.ts'
import { coachCard } from './card.ts'
import { approvePendingCoach, rejectCoach, roleName, roleTone } from './roles.ts'
import { balanceShown, wallets } from './wallet.ts'
import './coaches.css'

/**
 * The search text, shared by the field, showCoach and the table. It outlasts a single draw, and
 * loadOnce empties it for a new opening of the page.
 */
let find = ''
/** Lines rendered at once. The others follow when the owner scrolls to them, so that typing redraws only a few. */
const FIRST = 12
/**
 * Once true, the table renders every match. It goes back to false with each change of the search
 * text.
 */
let isScrolled = false
/** The coach whose card is open. Each opening gets a new object, which reloads the card. */
let open: { email: string } | null = null

/** Finds a coach and opens their card. */
export function showCoach(email: string): void {
  // Neither assignment asks for a redraw, so the caller has to bring up the view or redraw it.
  find = email
  open = { email }
}

/**
 * coachesView calls this on every draw and relies on recordOf to run it once per opening object.
 * If it ran each time, a redraw would erase the text being typed and start the reads again.
 */
const loadOnce = recordOf((_opening: object) => {
  // Leaves `open` alone, so a card chosen by showCoach before the page is drawn is still open.
  search('')
  // The four reads start together and nothing waits for them. Their order doesn't matter, because
  // counts and balances are looked up by email while drawing.
  void Promise.all([coaches, wallets, tokenRequests, freelancers].map((read) => read.load(wholePage)))
})

export function coachesView(opening: object): TemplateResult {
  loadOnce(opening)
  // A count of 0 is falsy, so the fold gets `nothing` as its summary and not a 0.
  const requests = requestCount()
  const hasPending = coachList().some(({ role }) => role === 'pending')
  return html`
    <div class="stack" id="coaches">
      ${pending()}
      <div class="surface">
        ${fold({ id: 'coach-requests', icon: '🎟️', title: 'בקשות רכישת טוקנים', summary: requests || nothing, tools: reloadButton(() => tokenRequests.load(wholePage)), body: () => tokenRequestRows('coach', !hasPending) })}
        ${fold({ id: 'self-serve', icon: '🧍', title: 'מתאמנים עצמאיים', summary: waitingFreelancers().length || nothing, tools: reloadButton(() => freelancers.load(wholePage)), body: freelancerCards })}
      </div>
      <section class="card">
        <header class="head"><h2>👥 ניהול מאמנים</h2><button class="button small" @click=${openAddCoachModal}>+ הוסף מאמן</button></header>
        ${table()}
      </section>
    </div>`
}

/**
 * Takes waiting coaches from the full list, not from the search results, so typing below doesn't
 * hide them. Only the first row's approve button gets the class `main`: with three waiting, index
 * 0 has it, and 1 and 2 don't.
 */
function pending(): unknown {
  const waiting = coachList().filter(({ role }) => role === 'pending')
  if (!waiting.length) return nothing
  return html`
    <section class="card waiting">
      <h2>⏳ ממתינים לאישור (${waiting.length})</h2>
      <ul class="list to-approve">${waiting.map((coach, index) =>
        listRow({
          title: html`<bdi>${nameOf(coach)}</bdi>`,
          note: html`<bdi dir="ltr">${coach.email}</bdi>${coach.phone ? html` · <bdi dir="ltr">${coach.phone}</bdi>` : nothing}`,
          more: alreadyAssigned(coach),
          actions: html`
            <button class="button" @click=${press(() => rejectCoach(coach))}>✕ דחה</button>
            <button class=${`button ${index ? '' : 'main'}`} @click=${press(() => approvePendingCoach(coach))}>✓ אשר</button>`,
        }),
      )}</ul>
    </section>`
}

/** Warns that trainees already name this coach: approval lets the coach see them. */
function alreadyAssigned({ email }: Coach): unknown {
  // Zero and undefined differ here: 0 needs no warning, while undefined means that the count isn't
  // known yet, which is said in words. A plain falsy check would hide that second case.
  const count = countOf(email)
  if (count === 0) return undefined
  return html`<span class="tone warn">${
    count === undefined
      ? 'עדיין לא ידוע אם יש לו מתאמנים'
      : count === 1
        ? 'יש לו כבר מתאמן אחד. אחרי האישור הוא יראה אותו.'
        : `יש לו כבר ${count} מתאמנים. אחרי האישור הוא יראה אותם.`
  }</span>`
}

/**
 * Repeats the trainee column for phones, where the `onlyDesk` columns aren't meant to appear. An
 * unknown count is shown as an ellipsis, so that nobody reads it as zero.
 */
function traineesInWords({ email }: Coach): string {
  const count = countOf(email)
  return count === undefined ? '…' : counted(count, 'מתאמן אחד', 'מתאמנים')
}

/**
 * Also returns to the short list; otherwise one scroll to the end would make each later keystroke
 * redraw every match. It doesn't redraw by itself: the field calls changed() after it, and
 * loadOnce runs it during a draw.
 */
function search(text: string): void {
  find = text
  isScrolled = false
}

/**
 * lit calls a ref callback with the element when it appears and with undefined when it goes, hence
 * the check. Keep this a single module-level function: lit treats a new function on each draw as a
 * changed ref and would call it again.
 */
function drawRest(end?: Element): void {
  if (end)
    whenNear(end, () => {
      // The next draw renders all matches, so `rows` is as long as `found` and the paragraph that
      // triggered this disappears.
      isScrolled = true
      changed()
    })
}

function table(): unknown {
  // Failure is checked before the missing value, since a failed first read would otherwise look
  // like one still loading.
  const failure = coaches.failure(wholePage)
  if (failure) return listFailed(failure, () => coaches.load(wholePage))
  if (!coaches.of(wholePage)) return skeleton(5)
  // Tests the full list and not the matches, so a search without results keeps its field on the
  // page and can be corrected.
  if (!coachList().length) return noCoachYet
  const found = findCoaches(find)
  // This is -1 when no card is open or when the search leaves out its coach. `open` keeps its
  // value then, so the card can return with a later search.
  const openIndex = found.findIndex(({ email }) => email === open?.email)
  // The short list stretches to reach the open card: at index 30 it has 31 rows, and at index 3 or
  // -1 it has the usual 12.
  const rows = isScrolled ? found : found.slice(0, Math.max(FIRST, openIndex + 1))
  return html`
    ${searchField({
      label: 'חיפוש מאמן',
      value: find,
      input(text) {
        search(text)
        changed()
      },
    })}
    ${lineTable<Coach, string>({
      columns: [
        {
          name: 'מאמן',
          cell: (coach) => html`
            <b><bdi>${nameOf(coach)}</bdi></b>${coach.role === 'pending' ? html` <span class="chip warn">⏳ ממתין</span>` : nothing}
            <br><small class="quiet"><bdi class="clip" dir="ltr">${coach.email}</bdi><span class="only-phone">&nbsp;· ${traineesInWords(coach)}</span></small>`,
        },
        {
          name: 'דרגה',
          width: '7.5rem',
          onlyDesk: true,
          cell: ({ role }) => html`<span class=${`tone ${roleTone(role)}`}>${roleName(role)}</span>`,
        },
        {
          name: 'מתאמנים',
          width: '5.5rem',
          isNumber: true,
          onlyDesk: true,
          cell: ({ email }) => {
            const count = countOf(email)
            return count === undefined ? '…' : number(count)
          },
        },
        { name: 'טוקנים', width: '4.5rem', isNumber: true, cell: ({ email }) => balanceShown(email) },
      ],
      rows,
      keyOf: ({ email }) => email,
      opened: open?.email ?? null,
      open(email) {
        open = email === null ? null : { email }
        changed()
      },
      body: (coach) => coachCard(coach, open!),
    })}
    ${rows.length < found.length ? html`<p ${ref(drawRest)}></p>` : nothing}`
}
