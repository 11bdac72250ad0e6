/**
 * The editors that may hold work which is not saved yet. Whoever turns to another screen asks here, and knows
 * no editor.
 */
export interface Editor {
  /** Does something wait for its button? It would be lost. */
  isUnsaved(): boolean
  /** Of an editor that saves by itself: saves now what still waits. False when it could not be saved. */
  flush?(): Promise<boolean>
}

const editors: Editor[] = []

/** Said once by each editor. */
export const watchUnsaved = (editor: Editor): void => void editors.push(editor)

export const hasUnsaved = (): boolean => editors.some((editor) => editor.isUnsaved())

/** Lets the editors that save by themselves do so. False when something could not be saved. */
export async function flushEditors(): Promise<boolean> {
  const answers = await Promise.all(editors.map((editor) => editor.flush?.() ?? true))
  return answers.every(Boolean)
}
