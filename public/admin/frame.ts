/** The console's frame: the navigation, the list of trainees, and the open screen. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { press } from '../ui/button.ts'
import { bottomBar, countMark, drawer } from '../ui/nav.ts'
import { openSheet } from '../ui/sheet.ts'
import { home } from './home.ts'
import { AT_HAND, type NavItem, navigation } from './navigation.ts'
import { show, shown } from './screen.ts'
import { closeList, listIsOpen, toggleList, traineeSidebar } from './trainees/list.ts'
import './frame.css'

/**
 * The main area is keyed by the opening: a new opening gets fresh elements, so typed text and
 * other state in the page do not pass from one screen to the next. The same opening object goes to
 * the view, which can keep its own state under it.
 */
export const frame = (): TemplateResult => html`
  <a class="skip button" href="#main-area">דלג לתוכן</a>
  <header class="top-bar only-phone"><h1>${brand()}</h1></header>
  <div class="desk" id="console">
    <nav class="nav-items only-desk" aria-label="ניהול">
      <p class="title">${brand()}<small class="quiet">פאנל ניהול לקוחות</small></p>
      ${navigation.map((group) => html`<div>${group.map(navButton)}</div>`)}
    </nav>
    ${drawer({ label: 'לקוחות', open: listIsOpen(), close: closeList }, traineeSidebar())}
    <main id="main-area" class="page" tabindex="-1">
      ${keyed(shown.opening, shown.screen ? shown.screen.view(shown.opening) : home())}
    </main>
  </div>
  <div class="only-phone">${phoneBar()}</div>`

/** Leads from anywhere to the first screen, which shows what waits. */
const brand = (): TemplateResult => html`
  <button class="home" title="מה מחכה לך" @click=${press(toWhatWaits)}><span class="brand">ZV</span><span> Admin</span></button>`

function toWhatWaits(): unknown {
  closeList()
  // On the first screen already, there is nothing to close and show is not called.
  return shown.screen && show(null)
}

/**
 * On the first screen no screen is set, so the comparison is with undefined and no item is marked.
 */
const isHere = ({ id }: NavItem): boolean => shown.screen?.id === id

/**
 * Affects only the looks of the button. A press on an open item goes back whether or not it is a
 * toggle.
 */
const leadsBack = (item: NavItem): boolean => !!item.isToggle && isHere(item)

/** Returns the item's icon and label. While a toggle's screen is open, its button says that it leads back. */
const faceOf = (item: NavItem): Pick<NavItem, 'icon' | 'label'> =>
  leadsBack(item) ? { icon: '', label: '← לקוחות' } : item

/**
 * The hint, if there is one, takes precedence over the label as the title. The count is read at
 * each draw.
 */
const navButton = (item: NavItem): TemplateResult => html`
  <button class=${`nav-item ${leadsBack(item) ? 'back' : ''}`} title=${item.hint ?? faceOf(item).label} aria-current=${isHere(item) ? 'page' : nothing} @click=${press(() => go(item))}>
    <i aria-hidden="true">${faceOf(item).icon}</i><span class="grow">${faceOf(item).label}</span>${countMark(item.count?.())}
  </button>`

/** Opens a screen. If it is open already, goes back to the first screen. */
function go(item: NavItem): unknown {
  closeList()
  // An item without a view is an action: it runs, and the open screen stays.
  if (!item.view) return item.run?.()
  return show(isHere(item) ? null : { id: item.id, view: item.view })
}

const phoneBar = (): TemplateResult => {
  const all = navigation.flat()
  // The order is that of AT_HAND, not of the navigation. An id without an item adds nothing,
  // because flatMap drops the empty array.
  const atHand = AT_HAND.flatMap((id) => all.find((item) => item.id === id) ?? [])
  return bottomBar('ניווט', [
    ...atHand.map((item) => ({
      icon: item.icon,
      label: item.label,
      count: item.count?.(),
      current: isHere(item) && !listIsOpen(),
      // The bar gets no promise back, so it does not wait for the screen.
      go: () => void go(item),
    })),
    { icon: '☰', label: 'לקוחות', current: listIsOpen(), go: toggleList },
    { icon: '⚙️', label: 'עוד', go: () => openMore(all.filter((item) => !atHand.includes(item))) },
  ])
}

function openMore(rest: readonly NavItem[]): void {
  closeList()
  // Uses the sheet that is declared below it, which works because a press can come only after
  // openSheet has returned. Closing is awaited, so the screen changes only once the sheet is done.
  const choose = async (item: NavItem) => {
    await sheet.close()
    await go(item)
  }
  const sheet = openSheet(
    { title: 'עוד' },
    html`<div class="grid doors">${rest.map(
      (item) =>
        html`<button class="door" @click=${() => choose(item)}><span class="emblem">${item.icon}</span><span>${faceOf(item).label} ${countMark(item.count?.())}</span></button>`,
    )}</div>`,
  )
}
