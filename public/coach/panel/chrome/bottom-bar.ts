/** The bottom bar on phones, and the sheets that it opens. The coach can hide the bar; this device remembers that. */
import { html, type TemplateResult } from 'lit-html'
import { remember, remembered } from '../../../device/memory.ts'
import { changed } from '../../../ui/draw.ts'
import { downIcon, upIcon } from '../../../ui/icons.ts'
import { type BarItem, bottomBar, countMark } from '../../../ui/nav.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { closeMobileSidebar, sidebarIsOpen, toggleMobileSidebar } from '../../list/trainees/sidebar.ts'
import { panel } from '../../state.ts'
import { unreadInList } from '../../unread.ts'
import { type ChromeItem, home, inBottomBar, inManagement, libraryItems, onMark } from './items.ts'

const NAV_HIDDEN_KEY = 'zv_nav_hidden'
let hidden = remembered(NAV_HIDDEN_KEY) === '1'

document.documentElement.classList.toggle('nav-hidden', hidden)

export function bottomNav(): TemplateResult {
  const title = hidden ? 'הצג את סרגל הניווט' : 'הסתר את סרגל הניווט'
  return html`
    ${bottomBar('ניווט', [
      { ...item(home), current: !!panel.lobby && !sidebarIsOpen() },
      {
        icon: '👥',
        label: 'מתאמנים',
        count: unreadInList(),
        current: sidebarIsOpen(),
        go: toggleMobileSidebar,
      },
      { icon: '📚', label: 'מאגרים', go: () => openItems('מאגרים', libraryItems) },
      ...inBottomBar().map(item),
      { icon: '⚙️', label: 'ניהול', go: () => openItems('ניהול', inManagement()) },
    ])}
    <button class="nav-toggle" title=${title} aria-label=${title} @click=${toggleBottomBar}>
      ${hidden ? upIcon : downIcon}<span>${hidden ? 'הצג' : 'הסתר'}</span>
    </button>`
}

/** A button of the bar. The bar stays visible above the open list of trainees, so its buttons close the list first. */
const item = ({ icon, label, count, run }: ChromeItem): BarItem => ({
  icon,
  label,
  count: count?.(),
  go() {
    closeMobileSidebar()
    run()
  },
})

/** Opens a sheet with a large button for each item. The sheet closes before the chosen item runs. */
function openItems(title: string, items: readonly ChromeItem[]): void {
  closeMobileSidebar()
  const choose = async (item: ChromeItem) => {
    await sheet.close()
    await item.run()
  }
  const sheet = openSheet(
    { title },
    html`<div class="grid items">${items.map(
      (item) => html`
      <button class="door" @click=${() => choose(item)}>
        <span class="row"><span class="emblem">${item.icon}</span>${countMark(item.count?.())}${onMark(item.on?.())}</span>${item.label}
      </button>`,
    )}</div>`,
  )
}

function toggleBottomBar(): void {
  hidden = !hidden
  remember(NAV_HIDDEN_KEY, hidden ? '1' : '0')
  document.documentElement.classList.toggle('nav-hidden', hidden)
  changed()
}
