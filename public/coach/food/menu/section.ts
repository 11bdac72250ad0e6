/** The menu on a trainee's card: a line with its totals, which opens as its editor. */
import { nothing } from 'lit-html'
import { menuEditor, menuHead } from '../../../shared/menu-editor/editor.ts'
import { followStoredMenu, readMenu } from '../../../shared/menu-editor/menu.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { mayTakeMenu, menuBuilderOn } from './builder.ts'
import { menuOf } from './menu.ts'

export const menuSection: Section<Card> = {
  id: 'menu',
  jump: '🥗 תזונה',
  view(card) {
    const menu = menuOf(card)
    const { isRead, now, page } = menu
    return fold({
      ...menuHead(menu),
      // Without a menu, writing one is the next step.
      startsOpen: isRead ? !now.plan.length && page.mayEdit() : null,
      body: () => [menuEditor(menu), mayTakeMenu(card) ? menuBuilderOn(card) : nothing],
    })
  },
  load(card) {
    const menu = menuOf(card)
    return menu.isRead ? followStoredMenu(menu) : readMenu(menu)
  },
  follows: true,
  waitsForData: true,
}
