/** The sheet where a coach edits the brand that trainees see (logo, colours, icon, name) and their own details. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { styleMap } from 'lit-html/directives/style-map.js'
import { changedFields } from '../../../../domain/draft.ts'
import { sb } from '../../../backend.ts'
import { colour, uploadedFile } from '../../../brand/brand.ts'
import { markDark, standingOut } from '../../../brand/contrast.ts'
import { applyCoachOwnIcon } from '../../../brand/install.ts'
import { mark } from '../../../brand/mark.ts'
import { editing } from '../../../rows/editing.ts'
import { changePerson } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { mayDrop } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { recordOf } from '../../../ui/sections.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { composeIcon, FRAME, pictureOf } from './icon.ts'
import { hasPersonalChanges, loadPerson, personalDetails } from './personal.ts'
import { chooser, type Pictures, upload, uploadIcon } from './pictures.ts'
import './branding.css'

/**
 * Serves as a swatch, as a frame colour, and as the brand colour when the row has no usable one.
 */
const ORANGE = '#FF6B00'

/**
 * These colours have no names of their own, so the hex code doubles as the button's title and
 * label.
 */
const SWATCHES = [
  ORANGE,
  '#FF3D85',
  '#3B82F6',
  '#8B5CF6',
  '#10B981',
  '#F59E0B',
  '#EF4444',
  '#06B6D4',
  '#84CC16',
  '#FFFFFF',
].map((hex) => [hex, hex] as const)
const FRAMES = [
  [FRAME, 'שחור'],
  [ORANGE, 'כתום'],
  ['#FFD700', 'זהב'],
  ['#ffffff', 'לבן'],
  ['#1e40af', 'כחול'],
  ['#166534', 'ירוק'],
] as const

/**
 * What the form holds while the coach types. Its field names differ from the columns: `brandFrom`
 * translates on the way in, `saveBranding` on the way out.
 */
interface Brand extends Pictures {
  color: string
  frame: string
  tagline: string
  app_name: string
}

const COLUMNS =
  'logo_url,cover_url,brand_color,tagline,app_name,icon_frame_color,app_icon_url,icon_src_url,name,phone,updated_at'
/**
 * The parameter is just the key under which the row is kept. `openBranding` makes a new object
 * each time, so a reopened sheet starts from a fresh read and an empty draft.
 */
const stored = reading((_opening: object) =>
  sb.from('coaches').select(COLUMNS).eq('email', panel.coachEmail).one(),
)
type Stored = NonNullable<ReturnType<typeof stored.of>>
const form = editing(stored, brandFrom)

/**
 * The pictures get no `file`, which marks them as already stored, so `upload` hands them back
 * untouched. The icon comes from `icon_src_url`, the original picture, and not from the rendered
 * `app_icon_url`; otherwise each new frame would be drawn around the former one.
 */
function brandFrom(row: Stored): Brand {
  return {
    logo: { address: uploadedFile(row.logo_url) },
    cover: { address: uploadedFile(row.cover_url) },
    icon: { address: uploadedFile(row.icon_src_url) },
    color: colour(row.brand_color) ?? ORANGE,
    frame: colour(row.icon_frame_color) ?? FRAME,
    tagline: row.tagline ?? '',
    app_name: row.app_name ?? '',
  }
}

/** The picture in the preview of the app's icon, and its address. */
const iconOf = recordOf((_opening: object) => ({
  address: null as string | null,
  picture: null as HTMLImageElement | null,
}))

/** Returns the picture for the app's icon. Until it has loaded, that is the former one. */
function iconPicture(opening: object, address: string | null): HTMLImageElement | null {
  const icon = iconOf(opening)
  // The address is noted before the loading starts, so redraws in the meantime don't load it
  // again. It also tells late answers apart: if the coach picks A and then B, and A finishes last,
  // A no longer matches and is dropped.
  if (icon.address !== address) {
    icon.address = address
    // A missing address goes through a promise as well, so that `update` runs after the current
    // draw and not in the middle of it.
    void (address ? pictureOf(address) : Promise.resolve(null)).then((picture) => {
      if (icon.address !== address) return
      update(icon, { picture })
    })
  }
  return icon.picture
}

/**
 * The object made here is the key for both forms and for the icon's picture. The loads aren't
 * awaited: the sheet opens at once and `stored.view` deals with the wait.
 */
export function openBranding(): void {
  const opening = {}
  void stored.load(opening)
  void loadPerson(opening)
  // Closes without a question if neither form has changes. Otherwise `mayDrop` decides, for the
  // branding and the personal details together.
  const mayClose = async () =>
    !(form.isTyped(opening) || hasPersonalChanges(opening)) || mayDrop('המיתוג לא נשמר')
  openSheet({ title: '🎨 מיתוג אישי', layout: 'side', mayClose }, () =>
    stored.view(opening, 'המיתוג לא נטען', (row) => view(opening, row), 6),
  )
}

function view(opening: object, row: Stored): TemplateResult {
  // The draft is there because this function is called with a loaded row.
  const brand = form.draft(opening)!.typed
  const type = (change: Partial<Brand>) => form.type(opening, change)
  // Blank names fall through: an app name of two spaces gives the coach's stored name, and without
  // that the default. Saving the personal details reloads the row, so that this fallback follows a
  // new name.
  const name = brand.app_name.trim() || row.name?.trim() || 'Zorvane'
  return html`
    ${preview(brand, name)}
    <div class="surface">
      ${personalDetails(opening, () => stored.load(opening))}
    </div>
    <div class="surface">
      ${fold({
        id: 'brand-logo',
        icon: '🏷️',
        title: 'לוגו (מופיע בנב-בר)',
        summary: brand.logo.address ? '✓ לוגו מוגדר' : undefined,
        body: () => html`
          <p class="quiet">מחליף את "ZV" בפינה הימנית של הדשבורד. רקע שקוף מומלץ.</p>
          ${chooser(brand, 'logo', type)}`,
      })}
      ${fold({
        id: 'brand-cover',
        icon: '🌄',
        title: 'תמונת רקע / באנר',
        summary: brand.cover.address ? '✓ תמונת רקע מוגדרת' : undefined,
        body: () => html`
          <p class="quiet">מופיע כרקע הדשבורד של המתאמנים. תמונה כהה / טקסטורה / לוגו גדול.</p>
          ${chooser(brand, 'cover', type)}`,
      })}
      ${fold({
        id: 'brand-icon',
        icon: '📱',
        title: 'אייקון האפליקציה',
        summary: brand.icon.address ? '✓' : undefined,
        body: () => iconEditor(brand, iconPicture(opening, brand.icon.address), type),
      })}
      ${fold({
        id: 'brand-colour',
        icon: '🎨',
        title: 'צבע מותג',
        summary: html`<i class="colour-dot" style=${styleMap({ background: brand.color })}></i>`,
        body: () => html`
          <p class="quiet">משפיע על כפתורים, הדגשות, כותרות</p>
          ${colours('צבע מותג', brand.color, SWATCHES, (color) => type({ color }))}`,
      })}
      ${fold({
        id: 'brand-words',
        icon: '✍️',
        title: 'שם וסלוגן',
        summary: html`<bdi>${name}</bdi>`,
        body: () => html`
          <div class="stack">
            ${textField({
              label: 'סלוגן',
              placeholder: 'לדוגמה: Train Hard · Be Elite',
              maxLength: 50,
              ...bindInput(brand, 'tagline', type),
            })}
            ${textField({
              label: '📱 שם האפליקציה (במסך הבית של המתאמן)',
              placeholder: 'לדוגמה: RI Dazededo — האפליקציה שלך',
              maxLength: 30,
              hint: 'כשמתאמן מתקין את האתר למסך הבית — זה השם והצבע שיופיעו. האפליקציה תיראה כשלך 📱',
              ...bindInput(brand, 'app_name', type),
            })}
          </div>`,
      })}
    </div>
    <footer class="buttons">
      <button class=${`button ${form.isTyped(opening) ? 'main' : ''}`} @click=${press(() => saveBranding(opening))}>💾 שמור מיתוג</button>
    </footer>`
}

/** Previews the top of the trainees' app. */
const preview = ({ logo, cover, color, tagline }: Brand, name: string): TemplateResult => html`
  <section class="brand-preview" aria-label="תצוגה מקדימה" style=${styleMap({ '--accent': standingOut(color) })}>
    ${cover.address ? html`<img class="behind" src=${cover.address} alt="">` : nothing}
    ${logo.address ? html`<img class="logo" src=${logo.address} alt="" @load=${markDark}>` : html`<span class="logo mark">${mark()}</span>`}
    <p><b><i class="colour-dot"></i> <bdi>${name}</bdi></b><small><bdi>${tagline.trim() || 'ליווי אישי'}</bdi></small></p>
  </section>
  <p class="quiet">הצבע שהמתאמן יראה · האייקון מעוצב בסקשן "📱 אייקון האפליקציה"</p>`

type Typing = (change: Partial<Brand>) => void

/**
 * The `ref` callback is a new function on each draw, so lit calls it again each time, first with
 * undefined for the old one, hence the check. That is what repaints the canvas after a change of
 * frame or picture. `composeIcon` works in fractions of the side, so this preview matches the
 * larger file: the picture gets 0.68 of the side, about 152 of 224 pixels here and 348 of 512
 * there.
 */
const iconEditor = (brand: Brand, picture: HTMLImageElement | null, type: Typing): TemplateResult => html`
  <div class="stack">
    <p class="quiet">
      מחליף את אייקון ה-ZV במסך הבית ובלשוניות — אצלך ואצל המתאמנים שלך. בחר צבע מסגרת ותמונה שתופיע בפנים.
    </p>
    <canvas
      class="brand-icon" width="224" height="224" role="img" aria-label="תצוגה מקדימה"
      ${ref((canvas) => canvas && composeIcon(canvas as HTMLCanvasElement, { frame: brand.frame, picture }))}
    ></canvas>
    ${colours('צבע מסגרת / רקע', brand.frame, FRAMES, (frame) => type({ frame }))}
    ${chooser(brand, 'icon', type)}
    <p class="quiet">
      💡 לאחר שמירה — המתאמנים שהתקינו את האפליקציה צריכים להסיר ולהתקין מחדש כדי שמערכת ההפעלה תרענן את האייקון.
    </p>
  </div>`

/**
 * The colour input reports while the coach is still dragging, so the preview follows along.
 * Swatches go through the same `pick`.
 */
const colours = (
  label: string,
  chosen: string,
  quick: readonly (readonly [hex: string, name: string])[],
  pick: (hex: string) => void,
): TemplateResult => html`
  <div class="colours" role="group" aria-label=${label}>
    <label><input type="color" aria-label=${label} .value=${chosen.toLowerCase()} @input=${(event: Event) => pick((event.currentTarget as HTMLInputElement).value)}><bdi dir="ltr">${chosen}</bdi></label>
    ${quick.map(
      ([hex, name]) =>
        html`<button class="swatch" title=${name} aria-label=${name} aria-pressed=${hex === chosen} style=${styleMap({ background: hex })} @click=${() => pick(hex)}></button>`,
    )}
  </div>`

/**
 * Uploads the pictures first and writes the row last, so the row never refers to a picture that
 * failed to upload.
 */
async function saveBranding(opening: object): Promise<void> {
  if (!requireEdit()) return
  try {
    // The form's own changes go unused because they carry the form's field names. The columns are
    // built below and compared with the row in `follows` instead.
    const answer = await form.save(opening, async (_changes, follows, brand) => {
      for (const kind of ['logo', 'cover', 'icon'] as const) {
        // Kept because the next line overwrites it, and the check below needs the address the
        // picture had before the upload.
        const chosen = brand[kind]
        brand[kind] = await upload(kind, chosen)
        // The form gets the stored picture too, unless the coach has chosen another one since. If the save fails, the
        // next one then needs no second upload.
        if (form.draft(opening)!.typed[kind].address === chosen.address)
          form.type(opening, { [kind]: brand[kind] })
      }
      // Read after the loop, when it is a stored link and no longer an address that works on this
      // device alone.
      const source = brand.icon.address
      // Blank texts are stored as null, which `brandFrom` turns back into empty strings. The app's
      // icon is rendered anew on each save, since a change of frame alone alters it. Without a
      // source picture it becomes null.
      const change = {
        brand_color: brand.color,
        tagline: brand.tagline.trim() || null,
        app_name: brand.app_name.trim() || null,
        icon_frame_color: brand.frame,
        logo_url: brand.logo.address,
        cover_url: brand.cover.address,
        icon_src_url: source,
        app_icon_url: source && (await uploadIcon(source, brand.frame)),
      }
      return changePerson('coaches', panel.coachEmail, changedFields(follows, change), follows)
    })
    // After a refused save the icon isn't applied and no success is reported.
    if (!accepted(answer)) return
    applyCoachOwnIcon(answer.data[0]!)
    toast('✓ מיתוג נשמר והוחל!')
  } catch (error) {
    // Failed uploads and an icon picture that can't be loaded end up here, because `upload` and
    // `uploadIcon` throw.
    toast(`שגיאה: ${(error as Error).message}`, 'err')
  }
}
