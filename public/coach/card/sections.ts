/**
 * What stands on a trainee's card, from top to bottom: what exists. Whoever brings a feature adds its line where
 * it belongs. Sections of one group share a surface.
 */
import type { Section } from '../../ui/sections.ts'
import { lastReportSection } from '../ai-report/last-report.ts'
import { openAiReport } from '../ai-report/window.ts'
import { albumSection } from '../album/section.ts'
import { cardioSection } from '../cardio/section.ts'
import { checkinsSection } from '../checkins/section.ts'
import { cycleSection } from '../cycle/section.ts'
import { declarationSection } from '../declaration/section.ts'
import { freezeSection } from '../freeze/section.ts'
import { habitsSection } from '../habits/section.ts'
import { injuriesSection } from '../injuries/section.ts'
import { logSection } from '../log/section.ts'
import { measurementsSection } from '../measurements/section.ts'
import { menuSection } from '../menu/section.ts'
import { notesSection } from '../notes/section.ts'
import { peakWeekSection } from '../peak-week/section.ts'
import { openQuickGen } from '../plan-builder/quick.ts'
import { profileSection } from '../profile/section.ts'
import { progressSection } from '../progress/section.ts'
import { trainingSection } from '../training/section.ts'
import type { Card } from './card.ts'
import type { QuickButton } from './quick-nav.ts'

/** Small marks in the card's head, beside the trainee's name. */
export const chips: readonly Section<Card>[] = [declarationSection, lastReportSection, habitsSection]

/** In the quick navigation, before the jumps to the sections that want one. */
export const quickButtons: readonly QuickButton[] = [
  { label: '📊 דוח AI', run: openAiReport },
  { label: '🧠 המאמן השני', run: openQuickGen },
]

export const sections: readonly (readonly Section<Card>[])[] = [
  [injuriesSection, freezeSection, notesSection, profileSection],
  [peakWeekSection],
  [trainingSection, menuSection, logSection, cardioSection],
  [cycleSection, progressSection, measurementsSection, albumSection],
  [checkinsSection],
]

/** A self-serve trainee who edits his own plans sees these alone. */
export const ownSections: readonly (readonly Section<Card>[])[] = [[trainingSection], [menuSection]]
