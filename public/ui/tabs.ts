/** One of a few: views to switch between (`tabs`), or a value to choose (`choice`). */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'

interface Choice<Value> {
  /** What is chosen here; read aloud. */
  label: string
  chosen: Value | null | undefined
  choices: readonly (readonly [value: Value, text: unknown])[]
  choose(value: Value): void
}

/** Equal parts on one line; more than fit scroll within it. Arrow keys go through them. */
export const tabs = <Value>(choice: Choice<Value>): TemplateResult => html`
  <div class="tabs" role="tablist" aria-label=${choice.label} @keydown=${walk}>
    ${choice.choices.map(
      ([value, text]) => html`<button
        type="button" role="tab" aria-selected=${live(value === choice.chosen)} tabindex=${stop(choice, value)}
        @click=${pick(choice, value, 'ariaSelected')}
      >${text}</button>`,
    )}
  </div>`

/** A question with few answers, each of them a chip. `unseen`: the label is only read aloud. */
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

/** The chosen one lights up at once, also where nothing is drawn again. */
const pick =
  <Value>({ choose }: Choice<Value>, value: Value, mark: 'ariaSelected' | 'ariaChecked') =>
  (event: Event) => {
    const picked = event.currentTarget as HTMLElement
    for (const button of picked.parentElement!.children) button[mark] = String(button === picked)
    choose(value)
  }

/** The Tab key stops once: at the chosen one, else at the first. */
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
