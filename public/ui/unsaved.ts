/**
 * The editors that may hold work which is not saved yet. Whoever turns to another screen asks here, and knows
 * no editor.
 */
export interface Editor {
  /** Does a change still wait to be saved? */
  isUnsaved(): boolean
  /** Of an editor that saves by itself: saves now what waits. False when it could not be saved. */
  flush?(): Promise<boolean>
}

const editors: Editor[] = []

/** Said once by each editor. */
export const watchUnsaved = (editor: Editor): void => void editors.push(editor)

export const hasUnsaved = (): boolean => editors.some((editor) => editor.isUnsaved())

/** What only a press on its own button saves: it would be lost. `saving`: the one that is being saved. */
export const waitsForItsButton = (saving?: Editor): boolean =>
  editors.some((editor) => editor !== saving && !editor.flush && editor.isUnsaved())

/** Lets the editors that save by themselves do so. False when something could not be saved. */
export async function flushEditors(): Promise<boolean> {
  const waiting = editors.filter((editor) => editor.flush && editor.isUnsaved())
  const answers = await Promise.all(waiting.map((editor) => editor.flush!()))
  return answers.every(Boolean)
}
