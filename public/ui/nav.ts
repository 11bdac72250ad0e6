/** Finding the way on a phone: the bar at the foot of the page, and the drawer that is a column on a desk. */
import { html, nothing, type TemplateResult } from 'lit-html'

export interface BarItem {
  icon: unknown
  label: string
  /** What waits there. */
  count?: number
  /** Here we are. */
  current?: boolean
  locked?: boolean
  /** Stands out in the middle. */
  raised?: boolean
  go(): void
}

/** At the foot of the page, for thumbs. Seven at most. */
export const bottomBar = (label: string, items: readonly BarItem[]): TemplateResult => html`
  <nav class="bottom-bar" aria-label=${label}>
    ${items.map(
      (item) => html`
      <button
        type="button" class=${`${item.raised ? 'raised' : ''} ${item.locked ? 'locked' : ''}`}
        aria-current=${item.current ? 'page' : nothing} @click=${() => item.go()}
      >
        <span class="mark" aria-hidden="true">${item.icon}</span>
        <span class="name">${item.label}</span>
        ${countMark(item.count)}
      </button>`,
    )}
  </nav>`

/** How many wait: nothing for none, "99+" above 99. */
export const countMark = (count: number | undefined, label = 'חדשים'): TemplateResult | typeof nothing =>
  count
    ? html`<span class="count" dir="ltr" role="img" aria-label=${`${count} ${label}`}>${count > 99 ? '99+' : count}</span>`
    : nothing

interface Drawer {
  label: string
  /** Only a phone asks: on a desk it is always there. */
  open: boolean
  close(): void
}

export const drawer = ({ label, open, close }: Drawer, content: unknown): TemplateResult => html`
  <aside
    class=${`drawer ${open ? 'open' : ''}`} aria-label=${label}
    @keydown=${(event: KeyboardEvent) => open && event.key === 'Escape' && close()}
  >${content}</aside>
  <div class="drawer-shade" @click=${close}></div>`
