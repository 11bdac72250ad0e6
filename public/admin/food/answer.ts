/** Builds a menu from a written request with the AI. Loads with the first build, because the prompt is large. */
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { Meal } from '../../../domain/nutrition/menu.ts'
import { type Attachment, withFiles } from '../../shared/ai/attachments.ts'
import { buildList } from '../ask-for-list.ts'
import { type Asked, mealsOf, menuPrompt } from './prompt.ts'

interface Question extends Omit<Asked, 'hasFile'> {
  files: readonly Attachment[]
}

/** `foods` may be offered as alternatives. */
export async function buildMenu({ files, ...asked }: Question, foods: Foods): Promise<Meal[]> {
  const prompt = menuPrompt({ ...asked, hasFile: files.length > 0 })
  const meals = mealsOf(await buildList(withFiles(prompt, files), 'תפריט ריק'), foods)
  if (!meals.length) throw new Error('תפריט ריק')
  return meals
}
