/** Lets the user pick one of a few: a view to switch to (`tabs`) or a value (`choice`). */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { drawChanges } from './draw.ts'

interface Choice<Value> {
  /** Says what is being chosen. Read by screen readers. */
  label: string
  chosen: Value | null | undefined
  choices: readonly (readonly [value: Value, text: unknown])[]
  choose(value: Value): void
}

/** Renders tabs of equal width in one line, which scrolls if they don't fit. The arrow keys switch between them. */
export const tabs = <Value>(choice: Choice<Value>): TemplateResult => html`
  <div class="tabs" role="tablist" aria-label=${choice.label} @keydown=${walk}>
    ${choice.choices.map(
      ([value, text]) => html`<button
        type="button" role="tab" aria-selected=${live(value === choice.chosen)} tabindex=${stop(choice, value)}
        @click=${pick(choice, value, 'ariaSelected')}
      >${text}</button>`,
    )}
  </div>`

/** Renders a question with a chip for each answer. With `unseen`, only screen readers get the label. */
export const choice = <Value>(choice: Choice<Value> & { unseen?: boolean }): TemplateResult => html`
  <div class="choice">
    ${choice.unseen ? nothing : html`<span class="label" aria-hidden="true">${choice.label}</span>`}
    <div class="chips" role="radiogroup" aria-label=${choice.label} @keydown=${walk}>
      ${choice.choices.map(
        ([value, text]) => html`<button
          type="button" role="radio" class="chip" aria-checked=${live(value === choice.chosen)}
          tabindex=${stop(choice, value)} @click=${pick(choice, value, 'ariaChecked')}
        >${text}</button>`,
      )}
    </div>
  </div>`

/** Marks the pressed button at once, even if the page doesn't render again. */
const pick =
  <Value>({ choose }: Choice<Value>, value: Value, mark: 'ariaSelected' | 'ariaChecked') =>
  (event: Event) => {
    const picked = event.currentTarget as HTMLElement
    for (const button of picked.parentElement!.children) button[mark] = String(button === picked)
    choose(value)
    drawChanges() // otherwise, what is typed right away would go to the tab before
  }

/** The Tab key stops only at the chosen button, or at the first if none is chosen. */
const stop = <Value>({ choices, chosen }: Choice<Value>, value: Value) => {
  const known = choices.some(([other]) => other === chosen)
  return value === (known ? chosen : choices[0]![0]) ? 0 : -1
}

function walk(event: KeyboardEvent): void {
  const step = { ArrowLeft: 1, ArrowDown: 1, ArrowRight: -1, ArrowUp: -1 }[event.key]
  if (!step) return
  const all = [...(event.currentTarget as HTMLElement).querySelectorAll('button')]
  const next = all.at((all.indexOf(document.activeElement as HTMLButtonElement) + step) % all.length)
  event.preventDefault()
  next?.focus()
  next?.click()
}
