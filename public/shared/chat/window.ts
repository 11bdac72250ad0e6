/** The dialog that holds a chat: full screen on a phone, a column beside the page on a desktop. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog.ts'
import { backIcon } from '../../ui/icons.ts'
import './window.css'

interface Head {
  title: string
  note: string
  /** Shown in the round avatar: a letter or an emoji. */
  sign: unknown
  isGroup?: boolean
  tools?: unknown
}

interface ChatWindow {
  head(): Head
  /** The message list and the composer below it, after anything that belongs above the list. */
  body(): unknown
  /** Called before the dialog closes. Resolving to false keeps it open. */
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

/** Polls while a chat is open and its tab visible, in case the live connection has silently died. */
export function pollWhileOpen({ closed }: Dialog, read: () => unknown): void {
  const timer = setInterval(() => document.hidden || read(), 30_000)
  void closed.then(() => clearInterval(timer))
}
