/** The brand's pictures. A picture chosen on this device is shown at once, and uploaded when the brand is saved. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { pictureOf, renderIconBlob } from './icon.ts'

/** A stored picture, a chosen one that isn't uploaded yet (with `file`), or none. */
interface Picture {
  address: string | null
  file?: File
}

type Kind = 'logo' | 'cover' | 'icon'
export type Pictures = Record<Kind, Picture>

const MEGABYTE = 1024 * 1024
const RULES: Readonly<
  Record<
    Kind,
    { accept: string; most: number; tooLarge: string; words: string; note: string; remove: string }
  >
> = {
  logo: {
    accept: 'image/png,image/svg+xml,image/jpeg,image/webp',
    most: 2,
    tooLarge: 'קובץ גדול מדי — מקסימום 2MB',
    words: 'לחץ להעלאת לוגו',
    note: 'PNG / SVG / JPG / WebP · עד 2MB',
    remove: '✕ הסר לוגו',
  },
  cover: {
    accept: 'image/png,image/jpeg,image/webp',
    most: 5,
    tooLarge: 'קובץ גדול מדי — מקסימום 5MB',
    words: 'לחץ להעלאת תמונת רקע',
    note: 'PNG / JPG / WebP · עד 5MB · מומלץ 1920×1080',
    remove: '✕ הסר רקע',
  },
  icon: {
    accept: 'image/png,image/jpeg,image/webp,image/svg+xml',
    most: 3,
    tooLarge: 'קובץ גדול מדי (עד 3MB)',
    words: '🖼️ בחר תמונה לאייקון',
    note: '',
    remove: '✕ הסר תמונת אייקון',
  },
}

/** Replaces the given pictures in the form. */
type Change = (change: Partial<Pictures>) => void

export function chooser(pictures: Pictures, kind: Kind, change: Change): TemplateResult {
  const { address, file } = pictures[kind]
  const { words, note, remove } = RULES[kind]
  return html`
    <div class="row wrap">
      <button class="button grow" @click=${() => choose(pictures, kind, change)}>
        <span>${file ? html`✓ <bdi>${file.name}</bdi>` : words}${note ? html`<br><small class="quiet">${note}</small>` : nothing}</span>
      </button>
      ${address ? html`<button class="button bare danger" @click=${() => put(pictures, kind, { address: null }, change)}>${remove}</button>` : nothing}
    </div>`
}

async function choose(pictures: Pictures, kind: Kind, change: Change): Promise<void> {
  const { accept, most, tooLarge } = RULES[kind]
  const [file] = await chooseFiles({ accept })
  if (!file) return
  if (file.size > most * MEGABYTE) return toast(tooLarge, 'err')
  put(pictures, kind, { address: URL.createObjectURL(file), file }, change)
}

/** Replaces a picture, and frees the memory of one that wasn't uploaded. */
function put(pictures: Pictures, kind: Kind, picture: Picture, change: Change): void {
  if (pictures[kind].file) URL.revokeObjectURL(pictures[kind].address!)
  change({ [kind]: picture })
}

/**
 * Uploads a newly chosen picture and returns the stored one. Each upload gets its own file name, so that issued receipts
 * keep their logo.
 */
export async function upload(kind: Kind, picture: Picture): Promise<Picture> {
  const { address, file } = picture
  if (!file) return picture
  const ending = file.name.match(/\.([a-z\d]+)$/i)?.[1]?.toLowerCase() ?? file.type.split(/[/+]/)[1] ?? 'png'
  const link = await store(`${kind === 'icon' ? 'icon-src' : kind}-${Date.now()}.${ending}`, file)
  URL.revokeObjectURL(address!)
  return { address: link }
}

/** Renders the app's icon, the picture at `source` on the colour `frame`. Uploads it and returns its address. */
export async function uploadIcon(source: string, frame: string): Promise<string> {
  const picture = await pictureOf(source)
  const icon = picture && (await renderIconBlob(frame, picture))
  if (!icon) throw new Error('תמונת האייקון לא נטענה. בחר תמונה אחרת.')
  return store(`app-icon-${Date.now()}.png`, icon)
}

async function store(name: string, file: Blob): Promise<string> {
  const bucket = sb.storage('coach-assets')
  const path = `${panel.coachEmail}/${name}`
  const { error } = await bucket.upload(path, file, { contentType: file.type, overwrite: true })
  if (error) throw new Error(error.message)
  return bucket.publicLink(path)
}
