/** A trainee's card on the console: personal details, training plan, menu, and logged workouts. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { periodOf } from '../../../domain/coaching-period.ts'
import { setClientPassword } from '../../shared/profile/password.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { empty } from '../../ui/loading.ts'
import { menuButton } from '../../ui/menu.ts'
import { heldBack, recordOf, type Section, settled, shownSections, surfaces } from '../../ui/sections.ts'
import { coachNamed } from '../find.ts'
import { menuSection } from '../food/section.ts'
import { trainees, wholePage } from '../people.ts'
import { trainingSection } from '../training/section.ts'
import { askedNotice } from './asked.ts'
import { deleteClient } from './delete.ts'
import { logSection } from './log.ts'
import { type Card, formOf, type Row, takeCard, traineeRow } from './opening.ts'
import { profileSection } from './profile.ts'
import './card.css'

/**
 * Each inner list is a group of sections drawn together, in this order: the personal details stand
 * apart from training, menu and log.
 */
const groups: readonly (readonly Section<Card>[])[] = [
  [profileSection],
  [trainingSection, menuSection, logSection],
]

const cardOf = recordOf((_opening: object): { card: Card | null } => ({ card: null }))

/**
 * Draws the card for one opening. The row decides between three results: a notice that the trainee
 * is gone, the loading or failure view, and the card itself.
 */
export function traineeCard(email: string, opening: object, open: Card['open']): unknown {
  const record = cardOf(opening)
  // Takes the card on the first draw of an opening and reuses it on later ones. The sections and
  // `traineeRow` find their data by this object, so a new one on each draw would start them over.
  record.card ??= takeCard(email, opening, open)
  const { card } = record
  // Has to come before `view`, which would show a missing trainee as an ordinary failure to load.
  if (traineeRow.lastFailure(card)?.code === NO_ROW) return traineeMissing(card)
  return traineeRow.view(card, 'הכרטיס לא נטען', (row) => view(card, row), 6)
}

/**
 * The code PostgREST gives when exactly one row was asked for and the result didn't have one.
 */
const NO_ROW = 'PGRST116'
/**
 * One reload for each card. Without this record, each draw of the notice would load the list
 * again, and a load that ends in a redraw would start the next.
 */
const listReadFor = recordOf((_card: Card) => void trainees.load(wholePage))

/** Shown if the trainee no longer exists. Reloads the list, which may be hours old. */
function traineeMissing(card: Card): TemplateResult {
  listReadFor(card)
  return empty({
    icon: '👤',
    text: html`<bdi dir="ltr">${card.email}</bdi> כבר לא במערכת`,
    more: 'המתאמן נמחק, או שהמייל שלו השתנה. הרשימה עודכנה.',
  })
}

function view(card: Card, row: Row): TemplateResult {
  // The sections are picked once, and both calls below work from that pick, so they can't disagree
  // about which sections the card has.
  const shown = groups.map((group) => shownSections(group, card))
  return html`
  <div id="trainee-card" class="stack">
    ${head(card, row)}
    ${row.is_asked ? askedNotice(card, row) : nothing}
    ${surfaces(settled(shown, card))}
    ${heldBack(shown.flat(), card)}
  </div>`
}

function head(card: Card, row: Row): TemplateResult {
  const coach = coachNamed(row.coach_email)
  const { plan_type, coaching_end } = periodOf(row)
  // Missing facts are dropped before the dots are placed. With no coach, the plan becomes the
  // first fact and gets no dot, so the line never starts with one.
  const facts = [
    coach && html`👤 <bdi>${coach}</bdi>`,
    plan_type,
    coaching_end && `עד\u00a0${date(coaching_end)}`,
  ].filter(Boolean)
  return html`
    <header class="row">
      <div class="grow">
        <h1><bdi>${nameOf(row)}</bdi></h1>
        <p class="quiet">${facts.map((fact, index) => [index ? '\u00a0· ' : '', fact])}</p>
      </div>
      <div class="row">
        <button
          class="button" title="הגדר סיסמה = מספר הטלפון (ספרות בלבד)"
          @click=${press(() => setClientPassword(formOf(card), card.email))}
        >🔑 הגדר סיסמה</button>
        ${menuButton('עוד ללקוח', () => [
          { icon: '🗑', label: 'מחק לקוח', danger: true, run: () => void deleteClient(card) },
        ])}
      </div>
    </header>`
}
