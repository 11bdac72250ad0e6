/** The archive of replaced plans: moving the active days in, a block back out, and blocks away for good. */
import { type ArchiveBlock, type Day, openDays, type StoredDay } from './plan.ts'

/** What the editor holds: open days, and the archive as it was stored. */
export interface OpenPlan {
  active: Day[]
  archive: ArchiveBlock[]
}

export const nextBlockLabel = (archive: readonly ArchiveBlock[]) => `בלוק ${archive.length + 1}`

const block = (label: string, days: readonly StoredDay[], now: Date): ArchiveBlock => ({
  label,
  days: structuredClone([...days]),
  archived_at: now.toISOString(),
})

/** The active days become the newest block, under the name typed or else "בלוק N". */
export const archived = ({ active, archive }: OpenPlan, label: string, now = new Date()): OpenPlan => ({
  active: [],
  archive: [...archive, block(label.trim() || nextBlockLabel(archive), active, now)],
})

/** A block becomes the active plan; the days that it replaces become a block of their own. */
export function restored({ active, archive }: OpenPlan, index: number, now = new Date()): OpenPlan {
  const chosen = archive[index]
  if (!chosen) return { active, archive }
  const replaced = active.length ? [block(`${nextBlockLabel(archive)} (אוטומטי)`, active, now)] : []
  return { active: openDays(chosen.days), archive: [...withoutBlock(archive, index), ...replaced] }
}

export const withoutBlock = (archive: readonly ArchiveBlock[], index: number) =>
  archive.filter((_, i) => i !== index)

export const blockCounts = ({ days }: ArchiveBlock) => ({
  days: days.length,
  exercises: days.reduce((sum, day) => sum + (day.exercises?.length ?? 0), 0),
})
