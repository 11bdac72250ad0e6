/** Builds a menu from a written request with the AI. Loads with the first build, because the prompt is large. */
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { Asked } from '../../../domain/nutrition/menu-prompt.ts'
import { type Attachment, withFiles } from '../../shared/ai/attachments.ts'
import { withDeclared } from '../../shared/menu-editor/declared.ts'
import { buildList } from '../ask-for-list.ts'
import { menuFrom, menuPrompt } from './prompt.ts'

interface Question extends Omit<Asked, 'hasFile'> {
  /** The trainee's email. */
  about: string
  files: readonly Attachment[]
}

export type AnsweredMenu = ReturnType<typeof menuFrom>

/** `foods` may be offered as alternatives. */
export async function buildMenu(
  { about, files, request, ...question }: Question,
  foods: Foods,
): Promise<AnsweredMenu> {
  const asked = { ...question, request: await withDeclared(request, about), hasFile: files.length > 0 }
  return menuFrom(await buildList(about, withFiles(menuPrompt(asked), files), 'תפריט ריק'), asked, foods)
}
