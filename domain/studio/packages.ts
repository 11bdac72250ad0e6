/** The two kinds of packages that a studio sells: workouts on a punch card, or months of coaching. */
import { counted } from '../numbers.ts'

export const PACKAGE_KINDS = [
  ['sessions', '🎫 חבילת אימונים'],
  ['period', '⏳ חבילת ליווי'],
] as const
export type PackageKind = (typeof PACKAGE_KINDS)[number][0]

interface Size {
  kind: string | null
  sessions: number | null
  months: number | null
}

/** Formats a package's size: "10 אימונים", "חודש אחד". */
export function packageCount({ kind, sessions, months }: Size): string {
  if (kind === 'period') return counted(months ?? 0, 'חודש אחד', 'חודשים')
  return counted(sessions ?? 0, 'אימון אחד', 'אימונים')
}

/** Formats a package's size with its icon: "🎫 10 אימונים". */
export const packageSize = (one: Size): string =>
  `${one.kind === 'period' ? '⏳' : '🎫'} ${packageCount(one)}`
