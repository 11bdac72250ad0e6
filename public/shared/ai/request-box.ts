/** Where the AI is told what to build: words and files, the button with its price, and how it goes. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import { textArea } from '../../ui/field.ts'
import { status } from '../../ui/loading.ts'
import { coin } from '../credits/coin.ts'
import { type Attachment, attachmentRow, type Wanted } from './attachments.ts'
import { type Build, type Built, isBuilding, priceOf, progressOf, runBuild, type Work } from './builds.ts'
import './request-box.css'

export interface Told {
  text: string
  kind: 'ok' | 'warn' | 'err' | 'busy'
}

/** Kept for one opening of a screen: nothing that is chosen there is ever sent from another. */
export interface AiRequestBox {
  text: string
  files: readonly Attachment[]
  /** How the last build ended. */
  told: Told | null
  /** What the last build began with. */
  sent: Pick<AiRequestBox, 'text' | 'files'> | null
}

export const emptyBox = (): AiRequestBox => ({ text: '', files: [], told: null, sent: null })

/** Is there a request that no build has begun with? Whoever leaves the screen would lose it. */
export const isUnsent = ({ text, files, sent }: AiRequestBox): boolean =>
  (!!text.trim() && text !== sent?.text) || (files.length > 0 && files !== sent?.files)

/** Runs a build with what is asked for there. A request that came to nothing waits again. */
export async function buildFrom<Result>(
  box: AiRequestBox,
  build: Build,
  work: Work<Result>,
): Promise<Built<Result> | null> {
  if (isBuilding(build)) return null
  box.sent = { text: box.text, files: box.files }
  const built = await runBuild(build, work)
  if (built?.error !== null) box.sent = null
  return built
}

export function tellIn(box: AiRequestBox, text: string, kind: Told['kind']): void {
  box.told = { text, kind }
  changed()
}

/** The button for files that go with a request, and what they may be. */
export interface Attaching {
  label: string
  wanted: Wanted
}

interface Shown {
  placeholder: string
  attach: Attaching
  /** What else is chosen before the button. */
  choices?: unknown
  button: string
  /** The button's words while it builds. */
  working?: string
  build: Build
  run(): unknown
}

export function requestBox(box: AiRequestBox, shown: Shown): TemplateResult {
  const { placeholder, attach, choices, button, working = '⏳ בונה...', build, run } = shown
  const builds = isBuilding(build)
  return html`
    ${textArea({
      label: 'בקשה',
      placeholder,
      value: box.text,
      input: (text) => {
        box.text = text
      },
    })}
    ${attachmentRow({
      ...attach,
      attached: box.files,
      attach(files) {
        box.files = files
        changed()
      },
    })}
    ${choices ?? nothing}
    <div class="row ask-ai">
      <button type="button" class="button main" aria-disabled=${builds} @click=${press(run)}>${builds ? working : button}</button>
      ${builds ? status(progressOf(build), 'busy') : price(build)}
    </div>
    ${!builds && box.told ? status(box.told.text, box.told.kind) : nothing}`
}

const price = (build: Build) =>
  build.cost ? html`<span class="quiet">${coin} ${priceOf(build)}</span>` : nothing
