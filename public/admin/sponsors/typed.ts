/** Keeps unsaved input on the sponsors' screen while its rows reload. `about` names the form, such as `payment 7`. */
const drafts = new Map<string, unknown>()
export function draftOf<Draft>(about: string, make: () => Draft): Draft {
  if (!drafts.has(about)) drafts.set(about, make())
  return drafts.get(about) as Draft
}

/** Called at each opening of the screen. */
export const forgetTyped = (): void => drafts.clear()
