/** The archive of replaced training plans: archives the active days, and restores or deletes archived blocks. */
import { type ArchiveBlock, type Day, openDays, type StoredDay } from './plan.ts'

/** The plan in the editor: editable active days, and the archive as stored. */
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

/** Moves the active days into a new block, named `label` or else "בלוק N". */
export const archived = ({ active, archive }: OpenPlan, label: string, now = new Date()): OpenPlan => ({
  active: [],
  archive: [...archive, block(label.trim() || nextBlockLabel(archive), active, now)],
})

/** Makes a block the active plan, and archives the days that it replaces. */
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
