/**
 * Where the panel's bars and sheets lead. A feature brings its own item into the lists below; what does not
 * exist yet has none, so that no button stands that does nothing.
 */
import type { TemplateResult } from 'lit-html'

export interface ChromeItem {
  icon: string
  label: string
  run(): unknown
  /** What waits there. After a change, call `renderChrome()`. */
  count?(): number
  /** Not for everybody, or not yet. */
  shown?(): boolean
}

export const isShown = (item: ChromeItem): boolean => item.shown?.() ?? true

/** The top bar of a desk. */
export const topBarItems: ChromeItem[] = []
/** The bottom bar of a phone, between "מתאמנים" and "ניהול". */
export const bottomBarItems: (ChromeItem & { raised?: boolean })[] = []
/** The sheets "מאגרים" and "ניהול" of a phone. */
export const libraryItems: ChromeItem[] = []
export const manageItems: ChromeItem[] = []

/** What stands in the top bar's second row: balances and switches. */
export const statusItems: (() => TemplateResult | null)[] = []
