/** Keeps what is typed on the sponsors' screen by its subject, because the rows reload in the meantime. */
const drafts = new Map<string, unknown>()
export function draftOf<Draft>(about: string, make: () => Draft): Draft {
  if (!drafts.has(about)) drafts.set(about, make())
  return drafts.get(about) as Draft
}

/** Called at each opening of the screen. */
export const forgetTyped = (): void => drafts.clear()
