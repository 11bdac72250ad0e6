/**
 * Keeps a list of editors that may hold unsaved work. Code that leaves a screen checks here, so it doesn't have to
 * import any editor.
 */
export interface Editor {
  /** True while a change isn't saved yet. */
  isUnsaved(): boolean
  /** Only for editors that save automatically: saves pending changes now. Resolves with false if that failed. */
  flush?(): Promise<boolean>
}

const editors: Editor[] = []

/** Registers an editor. Each editor calls it once. */
export const watchUnsaved = (editor: Editor): void => void editors.push(editor)

export const hasUnsaved = (): boolean => editors.some((editor) => editor.isUnsaved())

/** True when an editor without automatic saving has unsaved work, which would be lost. Ignores `saving`. */
export const waitsForItsButton = (saving?: Editor): boolean =>
  editors.some((editor) => editor !== saving && !editor.flush && editor.isUnsaved())

/** Saves the pending changes of all editors that save automatically. Resolves with false if one of them failed. */
export async function flushEditors(): Promise<boolean> {
  const waiting = editors.filter((editor) => editor.flush && editor.isUnsaved())
  const answers = await Promise.all(waiting.map((editor) => editor.flush!()))
  return answers.every(Boolean)
}
