/** What is typed on the sponsors' screen, by what it is about: its rows are read anew meanwhile. */
const drafts = new Map<string, unknown>()
export function draftOf<Draft>(about: string, make: () => Draft): Draft {
  if (!drafts.has(about)) drafts.set(about, make())
  return drafts.get(about) as Draft
}

/** With each opening of the screen. */
export const forgetTyped = (): void => drafts.clear()
