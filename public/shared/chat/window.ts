/** Conversations above the page: on a phone they take all of its screen, on a desk a column beside the page. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog.ts'
import { backIcon } from '../../ui/icons.ts'
import './window.css'

interface Head {
  title: string
  note: string
  /** In its circle: a letter, or a sign. */
  sign: unknown
  isGroup?: boolean
  tools?: unknown
}

interface ChatWindow {
  head(): Head
  /** The list, and the field below it. What stands above them comes first. */
  body(): unknown
  /** Asked before it is left. */
  mayClose?(): Promise<boolean>
}

export function openChatWindow(label: string, { head, body, mayClose }: ChatWindow): Dialog {
  const dialog = openDialog({ label, kind: 'sheet side chat-window', mayClose }, () => [
    headView(head(), () => dialog.leave()),
    html`<div class="body">${body()}</div>`,
  ])
  return dialog
}

const headView = ({ title, note, sign, isGroup, tools }: Head, leave: () => unknown): TemplateResult => html`
  <header>
    <button type="button" class="button bare icon" aria-label="חזרה" @click=${leave}>${backIcon}</button>
    <span class=${`sign ${isGroup ? 'group' : ''}`} aria-hidden="true">${sign}</span>
    <div class="grow"><h2 tabindex="-1" autofocus>${title}</h2><small class="quiet">${note}</small></div>
    ${tools ?? nothing}
  </header>`

/** While a conversation is open and looked at, it is read again now and then: should the line for new rows be dead. */
export function readNowAndThen({ closed }: Dialog, read: () => unknown): void {
  const timer = setInterval(() => document.hidden || read(), 30_000)
  void closed.then(() => clearInterval(timer))
}
