/** The menu section of a trainee's card. */
import { nothing } from 'lit-html'
import { errorLine } from '../../rows/load-row.ts'
import { menuEditor, menuTools } from '../../shared/menu-editor/editor.ts'
import { readMenu } from '../../shared/menu-editor/menu.ts'
import { menuGist } from '../../shared/menu-editor/sums.ts'
import { fold } from '../../ui/fold.ts'
import { loadFailed, status } from '../../ui/loading.ts'
import { recordOf, type Section } from '../../ui/sections.ts'
import { foodRows } from '../libraries/lists.ts'
import { wholePage } from '../people.ts'
import type { Card } from '../trainees/opening.ts'
import { builtMenus, menuBuilderOn } from './builder.ts'
import { menuOf } from './menu.ts'

export const menuSection: Section<Card> = {
  id: 'menu',
  view(card) {
    const menu = menuOf(card)
    return fold({
      id: 'menu',
      icon: '🥗',
      title: 'תפריט תזונה',
      summary: menuGist(menu),
      editor: true,
      tools: menuTools(menu),
      body: () => [foods(), menuEditor(menu), menu.isRead ? menuBuilderOn(card) : nothing],
    })
  },
  async load(card) {
    await readMenu(menuOf(card))
    builtMenus.collect(card)
  },
}

/** Loads the foods with the first menu that is opened. */
const loadOnce = recordOf((_: typeof wholePage) => void foodRows.load(wholePage))

/** Says that the foods are loading or failed to load. Until then, no food is suggested and no values are calculated. */
function foods(): unknown {
  if (!foodRows.of(wholePage)) loadOnce(wholePage)
  const failure = foodRows.failure(wholePage)
  if (failure) return loadFailed(() => foodRows.load(wholePage), 'מאגר המזון לא נטען', errorLine(failure))
  return foodRows.of(wholePage) ? nothing : status('מאגר המזון נטען...', 'busy')
}
