/** The form for asking the AI to build something: text, files, a button with the price, and the progress. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { bindInput, textArea } from '../../ui/field.ts'
import { status } from '../../ui/loading.ts'
import { coin } from '../credits/coin.ts'
import { type Attachment, attachmentRow, type Wanted } from './attachments.ts'
import { type Build, type Built, isBuilding, priceOf, progressOf, runBuild, type Work } from './builds.ts'
import './request-box.css'

export interface StatusMessage {
  text: string
  kind: 'ok' | 'warn' | 'err' | 'busy'
}

/** State of the form. Each opening of a screen needs its own, so that a request never goes out from another screen. */
export interface AiRequestBox {
  text: string
  files: readonly Attachment[]
  /** Message about the last build. */
  message: StatusMessage | null
  /** The request of the last build, unless it failed. */
  sent: Pick<AiRequestBox, 'text' | 'files'> | null
  /** Why the last build failed, if trying again would not help. */
  refused: string | null
  /** What is missing or wrong in what the last build made. */
  warning: string | null
}

export const emptyBox = (): AiRequestBox => ({
  text: '',
  files: [],
  message: null,
  sent: null,
  refused: null,
  warning: null,
})

/** Whether the form holds a request that hasn't been sent. Leaving the screen would lose it. */
export const isUnsent = ({ text, files, sent }: AiRequestBox): boolean =>
  (!!text.trim() && text !== sent?.text) || (files.length > 0 && files !== sent?.files)

/** Runs a build with the form's request. If the build fails, the request counts as unsent again. */
export async function buildFrom<Result>(
  box: AiRequestBox,
  build: Build,
  work: Work<Result>,
): Promise<Built<Result> | null> {
  if (isBuilding(build)) return null
  Object.assign(box, { sent: { text: box.text, files: box.files }, warning: null })
  const built = await runBuild(build, work)
  if (built?.error !== null) box.sent = null
  box.refused = built && built.error !== null && built.isFinal ? built.why : null
  return built
}

export const showMessageIn = (
  box: Pick<AiRequestBox, 'message'>,
  text: string,
  kind: StatusMessage['kind'],
): void => update(box, { message: { text, kind } })

interface Shown {
  placeholder: string
  /** Label of the button for attaching files, and the files that it accepts. */
  attach: { label: string; wanted: Wanted }
  /** Further fields, shown above the button. */
  choices?: unknown
  button: string
  /** Label of the button during a build. */
  working?: string
  build: Build
  run(): unknown
  /** Replaces the box's own message. */
  message?: StatusMessage | null
}

/** What a page decides about a box for plans or menus. */
export type BoxOnPage = Pick<Shown, 'build' | 'attach' | 'run'> & Partial<Pick<Shown, 'placeholder'>>

export function requestBox(box: AiRequestBox, shown: Shown): TemplateResult {
  const { placeholder, attach, choices, button, working = '⏳ בונה...', build, run } = shown
  const { message = box.message } = shown
  const builds = isBuilding(build)
  return html`
    ${textArea({ label: 'בקשה', placeholder, ...bindInput(box, 'text') })}
    ${attachmentRow({
      ...attach,
      attached: box.files,
      attach: (files) => update(box, { files }),
    })}
    ${choices ?? nothing}
    <div class="row ask-ai">
      <button type="button" class="button main" aria-disabled=${builds} @click=${press(run)}>${builds ? working : button}</button>
      ${builds ? status(progressOf(build), 'busy') : price(build)}
    </div>
    ${!builds && message ? status(message.text, message.kind) : nothing}`
}

const price = (build: Build) =>
  build.cost ? html`<span class="quiet">${coin} ${priceOf(build)}</span>` : nothing
