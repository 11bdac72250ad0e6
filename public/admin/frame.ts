/** The console's frame: the navigation, the list of trainees, and the open screen. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { press } from '../ui/button.ts'
import { bottomBar, countMark, drawer } from '../ui/nav.ts'
import { openSheet } from '../ui/sheet.ts'
import { home } from './home.ts'
import { show, shown } from './screen.ts'
import { closeList, listIsOpen, toggleList, traineeSidebar } from './trainees/list.ts'
import { AT_HAND, type Way, ways } from './ways.ts'
import './frame.css'

export const frame = (): TemplateResult => html`
  <a class="skip button" href="#main-area">דלג לתוכן</a>
  <header class="top-bar only-phone"><h1>${brand()}</h1></header>
  <div class="desk" id="console">
    <nav class="ways only-desk" aria-label="ניהול">
      <p class="title">${brand()}<small class="quiet">פאנל ניהול לקוחות</small></p>
      ${ways.map((group) => html`<div>${group.map(wayButton)}</div>`)}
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
  return shown.screen && show(null)
}

const isHere = ({ id }: Way): boolean => shown.screen?.id === id

const leadsBack = (way: Way): boolean => !!way.isToggle && isHere(way)

/** The entry's icon and label, or those of the way back while it is open. */
const faceOf = (way: Way): Pick<Way, 'icon' | 'label'> =>
  leadsBack(way) ? { icon: '', label: '← לקוחות' } : way

const wayButton = (way: Way): TemplateResult => html`
  <button class=${`way ${leadsBack(way) ? 'back' : ''}`} title=${way.hint ?? faceOf(way).label} aria-current=${isHere(way) ? 'page' : nothing} @click=${press(() => go(way))}>
    <i aria-hidden="true">${faceOf(way).icon}</i><span class="grow">${faceOf(way).label}</span>${countMark(way.count?.())}
  </button>`

/** Opens a screen. If it is open already, goes back to the first screen. */
export function go(way: Way): unknown {
  closeList()
  if (!way.view) return way.run?.()
  return show(isHere(way) ? null : { id: way.id, view: way.view })
}

const phoneBar = (): TemplateResult => {
  const all = ways.flat()
  const atHand = AT_HAND.flatMap((id) => all.find((way) => way.id === id) ?? [])
  return bottomBar('ניווט', [
    ...atHand.map((way) => ({
      icon: way.icon,
      label: way.label,
      count: way.count?.(),
      current: isHere(way) && !listIsOpen(),
      go: () => void go(way),
    })),
    { icon: '☰', label: 'לקוחות', current: listIsOpen(), go: toggleList },
    { icon: '⚙️', label: 'עוד', go: () => openMore(all.filter((way) => !atHand.includes(way))) },
  ])
}

function openMore(rest: readonly Way[]): void {
  closeList()
  const choose = async (way: Way) => {
    await sheet.close()
    await go(way)
  }
  const sheet = openSheet(
    { title: 'עוד' },
    html`<div class="grid doors">${rest.map(
      (way) =>
        html`<button class="door" @click=${() => choose(way)}><span class="emblem">${way.icon}</span><span>${faceOf(way).label} ${countMark(way.count?.())}</span></button>`,
    )}</div>`,
  )
}
