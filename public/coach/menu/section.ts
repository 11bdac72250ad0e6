/** The trainee's menu. It has no editor yet: this is what the card asks of it. */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import type { Card } from '../card/card.ts'
import type { Section } from '../card/section.ts'

export const menuSection: Section = { id: 'menu', jump: '🥗 תזונה', afterReading: true, view: () => null }

type StoredMenu = Pick<Tables['nutrition_plans']['row'], 'plan' | 'archive' | 'day_targets'>

/** Takes over the trainee's menu as the card read it. After a failed read nothing may be saved. */
export function openMenu(_card: Card, _answer: Answer<StoredMenu | null>): void {}

/** Does an edit still wait to be saved? */
export const hasUnsavedNutrition = (): boolean => false

/** Saves it now, for the trainee it was made for. False: it could not be saved. */
export const flushNutriSave = async (): Promise<boolean> => true
