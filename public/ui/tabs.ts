/** One of a few: views to switch between (`tabs`), or a value to choose (`choice`). */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'

export interface Choice<Value> {
  /** What is chosen here; read aloud. */
  label: string
  chosen: Value | null | undefined
  choices: readonly (readonly [value: Value, text: unknown])[]
  choose(value: Value): void
}

/** Equal parts on one line; more than fit scroll within it. Arrow keys go through them. */
export const tabs = <Value>({ label, chosen, choices, choose }: Choice<Value>): TemplateResult => html`
  <div class="tabs" role="tablist" aria-label=${label} @keydown=${walk}>
    ${choices.map(
      ([value, text]) => html`
      <button
        type="button" role="tab" aria-selected=${value === chosen}
        tabindex=${value === chosen || (!choices.some(([other]) => other === chosen) && value === choices[0]![0]) ? 0 : -1}
        @click=${() => choose(value)}
      >${text}</button>`,
    )}
  </div>`

/** A question with few answers, each of them a chip. With a `name` it is part of a form. */
export const choice = <Value>({
  label,
  chosen,
  choices,
  choose,
  name,
  unseen,
}: Choice<Value> & { name?: string; unseen?: boolean }): TemplateResult => html`
  <fieldset class="choice" aria-label=${label}>
    ${unseen ? nothing : html`<span class="label" aria-hidden="true">${label}</span>`}
    <div class="chips">
      ${choices.map(
        ([value, text]) => html`
        <label class="chip">
          <input
            type="radio" class="unseen" name=${name ?? label} value=${String(value)} .checked=${live(value === chosen)}
            @change=${() => choose(value)}
          >${text}
        </label>`,
      )}
    </div>
  </fieldset>`

function walk(event: KeyboardEvent): void {
  const step = { ArrowLeft: 1, ArrowRight: -1 }[event.key]
  if (!step) return
  const all = [...(event.currentTarget as HTMLElement).querySelectorAll('button')]
  const next = all.at((all.indexOf(document.activeElement as HTMLButtonElement) + step) % all.length)
  event.preventDefault()
  next?.focus()
  next?.click()
}
