/** Renders the states of content that isn't there: loading, failed, empty, or being worked on. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from './button.ts'
import { changed } from './draw.ts'

export const loading = (text = 'טוען...'): TemplateResult =>
  html`<p class="loading" role="status">${text}</p>`

/** A placeholder in the shape of the content that is loading. */
export const skeleton = (lines = 3): TemplateResult => html`
  <div class="skeleton" role="status" aria-label="טוען...">${Array.from({ length: lines }, () => html`<i></i>`)}</div>`

/** Returns a message if the device knows that it is offline. */
const offlineText = (): string | undefined =>
  globalThis.navigator?.onLine === false ? 'אין חיבור לאינטרנט' : undefined

/** Says what failed, with a button to try again. */
export const loadFailed = (
  retry: () => unknown,
  text: string,
  detail = offlineText(),
): TemplateResult => html`
  <div class="state" role="alert">
    <span class="emblem bad">⚠️</span>
    <p><b>${text}</b>${detail ? html`<small class="quiet" dir="auto">${detail}</small>` : nothing}</p>
    <button type="button" class="button" @click=${press(retry)}>נסה שוב</button>
  </div>`

/** Names the parts that failed to load. Put it above the content that did. */
export const partFailed = (retry: () => unknown, names: readonly string[]): TemplateResult => html`
  <p class="part-failed" role="alert">
    <span>⚠️ לא נטענו: ${names.join(', ')}</span>
    <button type="button" class="button small" @click=${press(retry)}>נסה שוב</button>
  </p>`

/** Renders an error in place of a view that throws, for instance on malformed data, so that the rest stays usable. */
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
  /** Tells the user what to do next. */
  more?: unknown
  action?: { label: string; run(): unknown }
}

export const empty = ({ icon, text, more, action }: Empty): TemplateResult => html`
  <div class="state">
    ${icon ? html`<span class="emblem">${icon}</span>` : nothing}
    <p><b>${text}</b>${more ? html`<small class="quiet">${more}</small>` : nothing}</p>
    ${action ? html`<button type="button" class="button main" @click=${press(() => action.run())}>${action.label}</button>` : nothing}
  </div>`

/** Renders a status line for long-running work. */
export const status = (
  text: string | null | undefined,
  kind: 'busy' | 'ok' | 'warn' | 'err' | 'info' = 'info',
): TemplateResult => html`
  <p class=${`status ${kind}`} role="status">${text ?? nothing}</p>`

/** Hides the page's loader. Call it when the page is ready: after 14 seconds, `safety-net.ts` reports a failure. */
export const hideLoader = (): void => document.getElementById('loader')?.classList.add('done')
