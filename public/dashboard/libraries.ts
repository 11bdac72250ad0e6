/** Links to the exercise and food libraries, which are separate pages. */
import { html } from 'lit-html'
import type { AppSection } from './parts.ts'
import { fileHasVideos } from './training/exercises/library.ts'

/**
 * The id serves both the section and its element on the page. `text` is a function, so the words
 * are worked out at each render and not when the module loads.
 */
const linkCard = (
  id: string,
  address: string,
  icon: string,
  title: string,
  text: () => string,
): AppSection => ({
  id,
  view: () => html`
    <a id=${id} class="card" href=${address}>
      <span class="row">
        <span class="emblem" aria-hidden="true">${icon}</span>
        <span class="grow"><b>${title}</b><br><small class="quiet">${text()}</small></span>
        <span aria-hidden="true">←</span>
      </span>
    </a>`,
})

/**
 * The training plan's scope in `go.ts` lists this id; if they differ, the card disappears from
 * that screen. Without videos, the text promises only an explanation.
 */
export const exerciseLibraryCard = linkCard(
  'exercise-library',
  '/exercises/',
  '🎬',
  'מאגר תרגילים',
  () => `${fileHasVideos() ? 'סרטוני אנטומיה והסבר' : 'הסבר'} לכל תרגיל לפי קבוצת שריר`,
)
export const foodLibraryCard = linkCard(
  'food-library',
  '/food/',
  '🥗',
  'מאגר מזון',
  () => 'ערכים תזונתיים לכל 100 גרם, מחולקים לקטגוריות',
)
