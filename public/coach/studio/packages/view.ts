/** The tab for packages: trainees' open requests first, then the catalogue. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { PACKAGE_KINDS, packageCount, packageSize } from '../../../../domain/studio/packages.ts'
import { sumText } from '../../../../domain/sums.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, moneyField, numberField, textField } from '../../../ui/field.ts'
import { foldCard } from '../../../ui/fold.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { choice } from '../../../ui/tabs.ts'
import { howToJoin, studioPersonName } from '../people.ts'
import { studio } from '../studio.ts'
import {
  adding,
  addStudioPackage,
  approvePackageOrder,
  catalog,
  deleteStudioPackage,
  type Order,
  type Package,
  rejectPackageOrder,
} from './packages.ts'

/**
 * Draws the packages tab from the two lists that the catalogue reading holds: requests that wait
 * for an answer, and the packages on offer. Either list may be missing on its own, and its card
 * then says that it wasn't loaded, which differs from an empty list. With no requests, the text
 * explains how trainees join, as long as the studio has no members. The buttons hand the clicked
 * row to the actions in packages.ts, and the form edits the shared `adding` draft. The fold starts
 * open only for a catalogue that loaded empty, not for one that failed.
 */
export const packagesView = (): unknown =>
  catalog.view(
    studio,
    'החבילות לא נטענו',
    ({ packages, requests }) => html`
      <section class="card">
        <h2>📥 בקשות חבילה ממתינות</h2>
        ${
          requests?.length
            ? html`<ul class="list">${requests.map(request)}</ul>`
            : html`<p class="quiet">${requests ? (howToJoin() ?? '✓ אין בקשות ממתינות') : 'הבקשות לא נטענו'}</p>`
        }
      </section>
      <section class="card">
        <h2>🎟️ קטלוג החבילות שלי</h2>
        <p class="quiet">חבילות שהלקוחות שלך יכולים להתחיל/לחדש לפיהן. אימונים = כרטיסיית ניקוב · ליווי = תקופה.</p>
        ${
          packages?.length
            ? html`<ul class="list">${packages.map(offer)}</ul>`
            : packages
              ? empty({ icon: '🎟️', text: 'אין חבילות עדיין' })
              : html`<p class="quiet">החבילות לא נטענו</p>`
        }
      </section>
      ${foldCard({ id: 'studio-package', icon: '➕', title: 'חבילה חדשה', startsOpen: packages?.length === 0, body: form })}`,
    5,
  )

/** Renders an open request. The first one's button is highlighted. */
const request = (order: Order, index: number): TemplateResult =>
  listRow({
    title: html`<bdi>${studioPersonName(order.client_email)}</bdi> · <bdi>${order.name}</bdi>`,
    note: `(${packageCount(order)} · ₪${sumText(order.price ?? 0)})`,
    actions: html`
      <button class="button" @click=${press(() => rejectPackageOrder(order))}>דחה</button>
      <button class=${`button ${index ? '' : 'main'}`} @click=${press(() => approvePackageOrder(order))}>אשר והחל</button>`,
  })

/**
 * Only an explicit `active === false` gets the inactive mark, so a package without that value
 * counts as active. A missing price is shown as 0.
 */
const offer = (one: Package): TemplateResult =>
  listRow({
    title: html`<bdi>${one.name}</bdi>`,
    note: html`
      <span class=${`tone ${one.kind === 'sessions' ? 'gold' : 'good'}`}>${packageSize(one)}</span>${one.active === false ? ' (לא פעיל)' : nothing}`,
    value: `₪${sumText(one.price ?? 0)}`,
    actions: html`<button class="button bare icon" aria-label=${`מחק: ${one.name}`} @click=${press(() => deleteStudioPackage(one))}>${closeIcon}</button>`,
  })

/**
 * Draws the draft for a new package. The values live in `adding`, outside this function, so
 * drawing again loses nothing.
 */
function form(): TemplateResult {
  const { kind } = adding
  // The same count field serves both kinds: 10 means ten workouts for `sessions`, and ten months
  // otherwise. The label must therefore follow the kind.
  const unit = kind === 'sessions' ? 'מס׳ אימונים' : 'מס׳ חודשים'
  // `novalidate` turns off the browser's own checks, so they don't hold back the submit event.
  return html`
    <form class="stack" novalidate @submit=${press(addStudioPackage)}>
      ${textField({ label: 'שם החבילה', maxLength: 60, ...bindInput(adding, 'name') })}
      ${choice({ label: 'סוג החבילה', unseen: true, chosen: kind, choices: PACKAGE_KINDS, choose: (kind) => update(adding, { kind }) })}
      <div class="grid" style="--min: 130px">
        ${numberField({ label: unit, whole: true, min: 1, ...bindInput(adding, 'count') })}
        ${moneyField({ label: 'מחיר ₪', whole: true, min: 0, ...bindInput(adding, 'price') })}
      </div>
      <button class="button">+ הוסף חבילה</button>
    </form>`
}
