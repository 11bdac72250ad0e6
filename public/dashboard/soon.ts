/** Sections whose code loads right after the home screen, so that it doesn't delay the home screen. */
import { html } from 'lit-html'
import { within } from '../device/connection.ts'
import { comingCode } from '../ui/later.ts'
import type { View } from '../ui/sections.ts'
import { toast } from '../ui/toast.ts'
import type { AppSection } from './parts.ts'

const coming = new Map<AppSection, ReturnType<typeof comingCode<AppSection>>>()

/** Returns a placeholder for the lists of `places.ts`, which shows a loading state until the code has loaded. */
export function loadsSoon(id: string, load: () => Promise<AppSection>): AppSection {
  const code = comingCode(load)
  const placeholder: AppSection = {
    id,
    view: (): View => html`<section id=${id} class="card">${code.waiting()}</section>`,
    load: code.fetch,
    waitsForData: true,
  }
  coming.set(placeholder, code)
  return placeholder
}

/** How long a press waits for code, in seconds. */
const TIMEOUT = 30

/** Returns a click handler that loads the code of a dialog and opens it, or says that there is no connection. */
export const loadAndOpen =
  (load: () => Promise<() => unknown>, missing = 'אין חיבור לשרת') =>
  async (): Promise<void> => {
    const open = await within(TIMEOUT, load()).catch(() => null)
    if (open) open()
    else toast(missing, 'err', { seconds: 4 })
  }

/** Replaces each placeholder by its section, if the section's code has loaded. */
export const withLoaded = (sections: readonly AppSection[]): AppSection[] =>
  sections.map((section) => coming.get(section)?.found() ?? section)

/** Loads the section with this id before the others. */
export async function loadSection(id: string): Promise<void> {
  for (const [placeholder, code] of coming) if (placeholder.id === id) await code.fetch()
}

/** Loads all sections one after another, which leaves bandwidth for what the trainee does. */
export async function loadAllSections(): Promise<void> {
  for (const code of coming.values()) await code.fetch()
}
