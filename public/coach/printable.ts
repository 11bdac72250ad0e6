/** Opens documents for printing in a new window, or over the page where no window can be opened. */
import { html, render, type TemplateResult } from 'lit-html'
import { openDialog } from '../ui/dialog.ts'
import { toast } from '../ui/toast.ts'
import './printable.css'
import paper from './paper.css?inline'

interface Printable {
  /** The document's title, and its name when it is saved as a file. */
  title: string
  content: TemplateResult
  /** Replaces the default style sheet. */
  sheet?: string
}

/** `name` is the title in the bar above a document that covers the page. */
export function openPrintable(printable: Printable, name = printable.title): true {
  const page = window.open('', '_blank', 'width=700,height=900')
  if (page && write(page, printable)) page.focus()
  else showOverPage(printable, name)
  return true
}

/** A button inside the document that prints it. The button itself isn't printed. */
export const printButton = (label: string): TemplateResult =>
  html`<button @click=${(event: MouseEvent) => event.view?.print()}>${label}</button>`

/** Returns false if the window can't be written to, as in some in-app browsers. */
function write({ document: page }: Window, { title, content, sheet = paper }: Printable): boolean {
  if (!page) return false
  page.open()
  page.write(
    '<!doctype html><html lang="he" dir="rtl"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><body></body></html>',
  )
  page.close()
  page.title = title
  const style = page.createElement('style')
  style.textContent = sheet
  page.head.append(style)
  render(content, page.body)
  return true
}

function showOverPage(printable: Printable, name: string): void {
  const dialog = openDialog(
    { label: name, kind: 'printable' },
    html`
    <header class="row">
      <button class="button" autofocus @click=${() => dialog.close()}>✕ סגור</button>
      <h2 class="grow clip">${name}</h2>
      <button class="button main" @click=${() => print(frame.contentWindow!)}>🖨️ הדפס</button>
    </header>
    <iframe title=${name}></iframe>`,
  )
  const frame = document.querySelector<HTMLIFrameElement>('.printable iframe')!
  write(frame.contentWindow!, printable)
  // Hides the document's own close button, because there is no window to close.
  frame.contentDocument?.documentElement.toggleAttribute('data-over-page', true)
}

function print(page: Window): void {
  try {
    page.focus()
    page.print()
  } catch {
    toast('ההדפסה אינה נתמכת כאן — אפשר לצלם מסך או לשתף בוואטסאפ', 'err')
  }
}
