/**
 * Attaches files to AI requests, encoded as blocks of the message. Each page decides which files it accepts, and how it
 * words a refusal.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { tell } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { chooseFiles } from '../../ui/choose-file.ts'
import { closeIcon } from '../../ui/icons.ts'
import { shrinkPhoto } from '../photos/shrink-photo.ts'
import './request-box.css'

export interface Attachment {
  name: string
  block: object
}

export interface Wanted {
  /** The `accept` attribute of the file input. */
  accept: string
  several?: boolean
  /** Run in order on the chosen files. The first check that fails rejects all of them, and shows its `refusal`. */
  checks: readonly (readonly [passes: (files: readonly File[]) => boolean, refusal: string])[]
}

const KINDS = ['application/pdf', 'image/jpeg', 'image/png', 'image/webp', 'image/gif']
const MOST_BYTES = 20 * 1024 * 1024

/** All file types that the AI can read. */
export const READABLE = KINDS.join(',')

export const areReadable: Wanted['checks'][number] = [
  (files) => files.every(({ type }) => KINDS.includes(type)),
  'נתמכים: PDF, JPG, PNG, WEBP, GIF',
]

export const areSmallEnough = (files: readonly File[]): boolean =>
  files.every(({ size }) => size <= MOST_BYTES)

interface Row {
  label: string
  wanted: Wanted
  attached: readonly Attachment[]
  /** Called with the new list of attached files. It is empty after a rejected choice. */
  attach(attached: Attachment[]): void
}

/** The button for attaching files. Once files are attached, also their name and a button to remove them. */
export const attachmentRow = ({ label, wanted, attached, attach }: Row): TemplateResult => html`
  <div class="row ask-ai">
    <button type="button" class="button small" @click=${press(() => choose(wanted, attach))}>${label}</button>
    ${
      attached.length
        ? html`
          <bdi class="clip">${attached.length > 1 ? `${attached.length} קבצים מצורפים` : attached[0]!.name}</bdi>
          <button
            type="button" class="button bare icon" title="הסר קובץ" aria-label="הסר קובץ" @click=${() => attach([])}
          >${closeIcon}</button>`
        : nothing
    }
  </div>`

async function choose({ accept, several, checks }: Wanted, attach: Row['attach']): Promise<void> {
  const files = await chooseFiles({ accept, several })
  if (!files.length) return
  const refusal = checks.find(([passes]) => !passes(files))?.[1]
  const read = refusal ? null : await Promise.all(files.map(attachmentOf)).catch(() => null)
  attach(read ?? [])
  if (!read) await tell(refusal ?? 'הקובץ לא נפתח. נסה קובץ אחר.')
}

/** Longer side of a photo, in pixels. The AI service rejects full-size phone photos, and doesn't read them better. */
const LONGEST = 2048

async function attachmentOf(file: File): Promise<Attachment> {
  const isImage = file.type.startsWith('image/')
  const content = (isImage && (await shrinkPhoto(file, { longest: LONGEST }))) || file
  const source = { type: 'base64', media_type: file.type, data: await base64Of(content) }
  return { name: file.name, block: { type: isImage ? 'image' : 'document', source } }
}

export const base64Of = (content: Blob): Promise<string> =>
  new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done((reader.result as string).replace(/^.*?,/, ''))
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(content)
  })

/** Returns the content of a message: the files first, then the text. */
export const withFiles = (text: string, attached: readonly Attachment[]): string | object[] =>
  attached.length ? [...attached.map(({ block }) => block), { type: 'text', text }] : text
