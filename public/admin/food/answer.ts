/** From a request in words to a menu. It loads with the first build: the prompt is large. */
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { Meal } from '../../../domain/nutrition/menu.ts'
import { type Attachment, withFiles } from '../../shared/ai/attachments.ts'
import { buildList } from '../ask-for-list.ts'
import { type Asked, mealsOf, menuPrompt } from './prompt.ts'

interface Question extends Omit<Asked, 'hasFile'> {
  files: readonly Attachment[]
}

/** `foods`: those that may be offered in place of others. */
export async function buildMenu({ files, ...asked }: Question, foods: Foods): Promise<Meal[]> {
  const prompt = menuPrompt({ ...asked, hasFile: files.length > 0 })
  const meals = mealsOf(await buildList(withFiles(prompt, files), 'תפריט ריק'), foods)
  if (!meals.length) throw new Error('תפריט ריק')
  return meals
}
