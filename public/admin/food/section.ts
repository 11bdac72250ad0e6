/** The menu section of a trainee's card. */
import { nothing } from 'lit-html'
import { withFoods } from '../../shared/libraries/foods.ts'
import { menuEditor, menuHead } from '../../shared/menu-editor/editor.ts'
import { readMenu } from '../../shared/menu-editor/menu.ts'
import { fold } from '../../ui/fold.ts'
import type { Section } from '../../ui/sections.ts'
import { foodRows } from '../libraries/lists.ts'
import { wholePage } from '../people.ts'
import type { Card } from '../trainees/opening.ts'
import { builtMenus, menuBuilderOn } from './builder.ts'
import { menuOf, writerOf } from './menu.ts'

export const menuSection: Section<Card> = {
  id: 'menu',
  view(card) {
    // The same record that load fills, so the view shows what load has read.
    const menu = menuOf(card)
    return fold({
      ...menuHead(menu),
      body() {
        // Starts the reading of the console's own foods, which ownersFoods appends to the coach's.
        // Until they arrive, the library offers the coach's foods alone.
        foodRows.begin(wholePage)
        return [
          withFoods(writerOf(card), () => nothing),
          menuEditor(menu),
          menu.isRead ? menuBuilderOn(card) : nothing,
        ]
      },
    })
  },
  async load(card) {
    // The stored menu comes first. If reading it throws, the built menus are not collected.
    await readMenu(menuOf(card))
    builtMenus.collect(card)
  },
}
