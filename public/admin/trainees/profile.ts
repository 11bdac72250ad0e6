/** The trainee's details, coach and period as a form, and below it a line for each setting that is rarely used. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { paysByPeriod } from '../../../domain/coaching-period.ts'
import { readPrices } from '../../../domain/prices.ts'
import { settings } from '../../settings.ts'
import { checkinDayField } from '../../shared/profile/checkin-day.ts'
import {
  autoRenewField,
  bodyFields,
  choice,
  goalField,
  goalName,
  identityFields,
  macroFields,
  periodFields,
  periodNotes,
  renewButton,
} from '../../shared/profile/fields.ts'
import type { ProfileForm } from '../../shared/profile/form.ts'
import { bodyGist, checkinGist, macrosGist } from '../../shared/profile/gists.ts'
import { remindButton } from '../../shared/profile/remind.ts'
import { unsavedNote } from '../../shared/profile/start-meaning.ts'
import { treatingDeputyField } from '../../shared/profile/treating-deputy.ts'
import { press } from '../../ui/button.ts'
import { selectField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { loadFailed } from '../../ui/loading.ts'
import type { Section } from '../../ui/sections.ts'
import { coachList } from '../people.ts'
import { type Card, coachSide, formOf, openCard, type Row, traineeRow } from './opening.ts'
import { saveProfile } from './save.ts'

/**
 * The form element encloses the folded fields and the save button, so pressing the button submits
 * the form and leads to saveProfile. The browser's own validation is off, and saveProfile does the
 * checking. The foot with the button appears only while the form differs from what is stored.
 */
export const profileSection: Section<Card> = {
  id: 'profile',
  view(card) {
    // Requires the trainee's row to have loaded, as do the lines below, which read it without a
    // check.
    const form = formOf(card)
    return html`
      <form class="profile-form" novalidate @submit=${press((event: SubmitEvent) => saveProfile(card, event.currentTarget as HTMLFormElement))}>
        ${fold({
          id: 'profile',
          icon: '👤',
          title: 'פרטי לקוח',
          summary: html`<bdi dir="ltr">${card.email}</bdi>`,
          startsOpen: true,
          body: () => [person(card, form), lines(card, form)],
        })}
        ${
          form.isChanged()
            ? html`
              <div class="foot">
                <span class="grow">${unsavedNote(form)}</span><button class="button main">שמור פרטים</button>
              </div>`
            : nothing
        }
      </form>`
  },
}

/**
 * Whether the period is shown depends on what is typed, not on what is stored, so it appears or
 * disappears before anything is saved.
 */
function person(card: Card, form: ProfileForm): TemplateResult {
  return html`
    <fieldset>
      <div class="grid pairs">${identityFields(form, true, 'אימייל')} ${coachField(form)}</div>
      ${paysByPeriod(form.typed) ? period(card, form) : nothing}
    </fieldset>`
}

/**
 * The usual prices come from coachSide, which loads after the trainee's row. Until then readPrices
 * gets undefined.
 */
const period = (card: Card, form: ProfileForm) => html`
  <hr>
  <div class="grid pairs">
    ${periodFields(form, { prices: readPrices(coachSide.of(card)?.coach?.plan_prices) })}
  </div>
  <p class="price-note quiet">ריק = המחיר הרגיל של המאמן. סכום כאן גובר.</p>
  ${periodNotes(form)}
  ${autoRenewField(form)}
  <div>${renewButton(form)}</div>`

/**
 * Pending coaches are listed too, with a mark. The form's worksHere rule in opening.ts doesn't
 * count them as working here.
 */
function coachField(form: ProfileForm): TemplateResult {
  return selectField({
    label: 'מאמן אחראי',
    name: 'e-coach',
    choices: [
      [null, '— ללא מאמן —'],
      ...coachList().map(
        (coach) =>
          [coach.email, `${nameOf(coach)}${coach.role === 'pending' ? ' (ממתין לאישור)' : ''}`] as const,
      ),
    ],
    // Trainees without a coach belong to the platform's owner. Any other coach missing from the list may have left.
    unknown: form.typed.coach_email === settings.adminEmail ? '🧍 מסלול עצמאי' : undefined,
    ...choice(form, 'coach_email'),
  })
}

const line = (id: string, icon: string, title: string, summary: unknown, body: () => unknown) =>
  fold({ id, icon, title, summary, level: 3, body })

/**
 * The first three summaries read the form, so they follow the typing. The check-in day reads the
 * row instead, because it is stored on its own and not by the form's button.
 */
function lines(card: Card, form: ProfileForm): TemplateResult {
  const row = traineeRow.of(card)!
  const { goal } = form.typed
  return html`
    <div class="lines-below">
      ${line('profile-targets', '🎯', 'יעדי מאקרו יומיים', macrosGist(form), () => macroFields(form))}
      ${line('profile-body', '💧', 'שתייה ומשקל', bodyGist(form), () => bodyFields(form, 'משקל עדכני (ק"ג)'))}
      ${line('profile-goal', '🔥', 'מצב נוכחי / מטרה', goalName(goal) ?? '—', () => goalField(form))}
      ${line(
        'profile-checkin',
        '⚖️',
        'יום עדכון שבועי',
        checkinGist(row.checkin_day),
        () =>
          html`<div class="checkin-day">${checkinDay(card.email, row.checkin_day)}${remindButton(card)}</div>`,
      )}
      ${deputy(card)}
    </div>`
}

/** Returns the open card if it is this trainee's. */
const cardOf = (email: string): Card | null => {
  const card = openCard()
  return card?.email === email ? card : null
}
/**
 * Brings the loaded row up to date after a field has stored its column by itself. If another card
 * is open by then, nothing needs changing, because the row loads again at the next opening.
 */
const change = (email: string, column: Partial<Row>): void => {
  const card = cardOf(email)
  if (card) traineeRow.change(card, (row) => ({ ...row, ...column }))
}

/**
 * Made once for all cards, so its callback gets an address rather than a card, and the open card
 * has to be looked up.
 */
const checkinDay = checkinDayField({
  to: 'למאמן',
  requireChange: () => true,
  isStored: (email, checkin_day) => change(email, { checkin_day }),
})

const treatingDeputy = treatingDeputyField({
  requireChange: () => true,
  isStored(email, deputy) {
    const card = cardOf(email)
    // Rebuilds the list as the query would return it: a chosen 'a@x' gives one row, and no deputy
    // gives an empty list. The line below reads only the first row.
    if (card) coachSide.change(card, (now) => ({ ...now, pinned: deputy ? [{ deputy_email: deputy }] : [] }))
  },
})

/** Shown only if the trainee's coach has deputies. */
function deputy(card: Card): unknown {
  // Comes before the defaults below, which would make a failed load look like a coach without
  // deputies and hide the line.
  if (coachSide.failure(card))
    return loadFailed(() => coachSide.load(card), 'המחירון והסגנים של המאמן לא נטענו')
  const { deputies = [], pinned = [] } = coachSide.of(card) ?? {}
  if (!deputies.length) return nothing
  const chosen = pinned[0]?.deputy_email ?? null
  // Only active deputies are loaded, so a pinned one who is no longer active isn't found here. The
  // summary then falls back from the note to the address.
  const chosenDeputy = deputies.find(({ deputy_email }) => deputy_email === chosen)
  return line('profile-deputy', '🤝', 'סגן מטפל', chosenDeputy?.note || chosen || '— אין —', () =>
    treatingDeputy(card.email, deputies, chosen),
  )
}
