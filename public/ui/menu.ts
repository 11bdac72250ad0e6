/** Renders a button that opens a menu: beside the button on wide screens, from below on phones. */
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { moreIcon } from './icons.ts'
import { showDismissible } from './popover.ts'

export interface MenuItem {
  label: string
  icon?: unknown
  /** Explains the action if its label isn't enough. */
  hint?: string
  danger?: boolean
  disabled?: boolean
  run(): void
}

/** Renders the usual "⋮" button with its menu. `face` replaces the icon. */
export const menuButton = (label: string, items: () => MenuItem[], face?: unknown): TemplateResult => html`
  <button
    type="button" class=${face ? 'button bare' : 'button bare icon'} aria-label=${label} aria-haspopup="menu"
    @click=${(event: Event) => openMenu(event.currentTarget as HTMLElement, items())}
  >${face ?? moreIcon}</button>`

function openMenu(button: HTMLElement, items: MenuItem[]): void {
  const menu = document.createElement('div')
  menu.className = 'menu'
  menu.role = 'menu'
  render(
    items.map(
      (item) => html`
      <button
        role="menuitem" title=${item.hint ?? nothing} class=${item.danger ? 'item danger' : 'item'} ?disabled=${item.disabled}
        @click=${() => {
          close()
          item.run()
        }}
      >${item.icon ? html`<span class="mark">${item.icon}</span>` : nothing}${item.label}</button>`,
    ),
    menu,
  )
  menu.addEventListener('keydown', walk)
  // While a dialog is open, only elements inside it can be pressed.
  ;(button.closest('dialog') ?? document.body).append(menu)
  button.ariaExpanded = 'true'
  const close = showDismissible(menu, () => {
    button.ariaExpanded = 'false'
    menu.remove()
  })
  placeBeside(menu, button)
  menu.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
}

/** Places the menu below the button if there is room, otherwise above it, and always inside the page. */
function placeBeside(menu: HTMLElement, button: HTMLElement): void {
  const from = button.getBoundingClientRect()
  const { width, height } = menu.getBoundingClientRect()
  const below = from.bottom + 6
  const top = below + height < innerHeight ? below : Math.max(8, from.top - height - 6)
  const inward = from.left + from.right < innerWidth ? from.left : from.right - width
  const left = Math.min(Math.max(8, inward), innerWidth - width - 8)
  menu.style.setProperty('--top', `${top}px`)
  menu.style.setProperty('--left', `${left}px`)
}

function walk(event: KeyboardEvent): void {
  const items = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('button:enabled')]
  const at = items.indexOf(document.activeElement as HTMLElement)
  const to = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key]
  if (to === undefined) return
  event.preventDefault()
  items.at(to % items.length)?.focus()
}
