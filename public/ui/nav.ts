/** Renders the navigation: a bar at the bottom of phones, and a drawer that is a fixed column on wide screens. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../domain/numbers.ts'

export interface BarItem {
  icon: unknown
  label: string
  /** The number of new things there. */
  count?: number
  /** This is the current screen. */
  current?: boolean
  locked?: boolean
  go(): void
}

/** Renders the bar at the bottom of the page. It has room for seven items at most. */
export const bottomBar = (label: string, items: readonly BarItem[]): TemplateResult => html`
  <nav class="bottom-bar" aria-label=${label}>
    ${items.map(
      (item) => html`
      <button
        type="button" class=${item.locked ? 'locked' : ''}
        aria-current=${item.current ? 'page' : nothing} @click=${() => item.go()}
      >
        <span class="mark" aria-hidden="true">${item.icon}</span>
        <span class="name">${item.label}</span>
        ${countMark(item.count)}
      </button>`,
    )}
  </nav>`

/** Renders a counter badge: nothing for 0, and "99+" above 99. */
export const countMark = (count: number | undefined, label?: string): TemplateResult | typeof nothing =>
  count
    ? html`<span class="count" dir="ltr" role="img" aria-label=${label ?? counted(count, 'חדש אחד', 'חדשים')}>${count > 99 ? '99+' : count}</span>`
    : nothing

interface Drawer {
  label: string
  /** Only phones use this: on wide screens the drawer is always visible. */
  open: boolean
  close(): void
}

export const drawer = ({ label, open, close }: Drawer, content: unknown): TemplateResult => html`
  <aside
    class=${`drawer ${open ? 'open' : ''}`} aria-label=${label}
    @keydown=${(event: KeyboardEvent) => open && event.key === 'Escape' && close()}
  >${content}</aside>
  <div class="drawer-shade" @click=${close}></div>`
