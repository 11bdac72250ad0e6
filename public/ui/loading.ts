/** The faces of something that is not there yet: it loads, it failed, it is empty, it works. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from './button.ts'
import { changed } from './draw.ts'

export const loading = (text = 'טוען...'): TemplateResult =>
  html`<p class="loading" role="status">${text}</p>`

/** The shape of what is coming, for places whose shape is known. */
export const skeleton = (lines = 3): TemplateResult => html`
  <div class="skeleton" role="status" aria-label="טוען...">${Array.from({ length: lines }, () => html`<i></i>`)}</div>`

/** Why nothing comes, where the device knows it. */
const noLine = (): string | undefined =>
  globalThis.navigator?.onLine === false ? 'אין חיבור לאינטרנט' : undefined

/** Says what happened and offers the way on. */
export const loadFailed = (
  retry: () => unknown,
  text = 'הטעינה נכשלה',
  detail = noLine(),
): TemplateResult => html`
  <div class="state" role="alert">
    <span class="emblem bad">⚠️</span>
    <p><b>${text}</b>${detail ? html`<small class="quiet" dir="auto">${detail}</small>` : nothing}</p>
    <button type="button" class="button" @click=${press(retry)}>נסה שוב</button>
  </div>`

/** Above what is shown without a part of it. */
export const partFailed = (retry: () => unknown, names: readonly string[]): TemplateResult => html`
  <p class="part-failed" role="alert">
    <span>⚠️ לא נטענו: ${names.join(', ')}</span>
    <button type="button" class="button small" @click=${press(retry)}>נסה שוב</button>
  </p>`

/** What can't make sense of what is stored says so, and leaves the rest of the screen usable. */
export function orFailed<View>(view: () => View): View | TemplateResult {
  try {
    return view()
  } catch (error) {
    console.error(error)
    return loadFailed(changed, 'החלק הזה לא נטען')
  }
}

export interface Empty {
  icon?: string
  text: unknown
  /** What to do next. */
  more?: unknown
  action?: { label: string; run(): unknown }
}

export const empty = ({ icon, text, more, action }: Empty): TemplateResult => html`
  <div class="state">
    ${icon ? html`<span class="emblem">${icon}</span>` : nothing}
    <p><b>${text}</b>${more ? html`<small class="quiet">${more}</small>` : nothing}</p>
    ${action ? html`<button type="button" class="button main" @click=${press(() => action.run())}>${action.label}</button>` : nothing}
  </div>`

/** The line beside a long piece of work that says how it goes. */
export const status = (
  text: string | null | undefined,
  kind: 'busy' | 'ok' | 'warn' | 'err' | 'info' = 'info',
): TemplateResult => html`
  <p class=${`status ${kind}`} role="status">${text ?? nothing}</p>`

/** The page's own loader goes when the page is ready; until then, `safety-net.ts` watches it. */
export const hideLoader = (): void => document.getElementById('loader')?.classList.add('done')
