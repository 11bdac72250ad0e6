/** The sections of a trainee's card, from top to bottom. Add new ones here. Those of one group share a surface. */
import type { Section } from '../ui/sections.ts'
import { lastReportSection } from './body/ai-report/last-report.ts'
import { openAiReport } from './body/ai-report/window.ts'
import { albumSection } from './body/album/section.ts'
import { cycleSection } from './body/cycle/section.ts'
import { declarationSection } from './body/declaration/section.ts'
import { injuriesSection } from './body/injuries/section.ts'
import { measurementsSection } from './body/measurements/section.ts'
import { peakWeekSection } from './body/peak-week/section.ts'
import { progressSection } from './body/progress/section.ts'
import type { Card } from './card.ts'
import { cardioSection } from './daily/cardio/section.ts'
import { checkinsSection } from './daily/checkins/section.ts'
import { habitsSection } from './daily/habits/section.ts'
import { eatenSection } from './food/eaten/section.ts'
import { menuSection } from './food/menu/section.ts'
import { debtsSection } from './money/debts/section.ts'
import { packageSection } from './money/packages/section.ts'
import { paymentsSection } from './money/payments/section.ts'
import { receiptsSection } from './money/receipts/section.ts'
import { splitSection } from './money/split/section.ts'
import { reasonsSection } from './panel/card/head.ts'
import type { QuickButton } from './panel/card/quick-nav.ts'
import { chatSection } from './talk/chat/section.ts'
import { meetingsSection } from './talk/meetings/section.ts'
import { freezeSection } from './trainee/freeze/section.ts'
import { notesSection } from './trainee/notes/section.ts'
import { profileSection } from './trainee/profile/section.ts'
import { logSection } from './training/log/section.ts'
import { trainingSection } from './training/plan/section.ts'
import { openQuickGen } from './training/second-coach/second-coach.ts'

/** Shown in the card's header: a `chip` for what needs the coach's attention, plain text for the rest. */
export const marks: readonly Section<Card>[] = [
  reasonsSection,
  declarationSection,
  lastReportSection,
  habitsSection,
]

/** Shown in the quick navigation, before the buttons that jump to sections. */
export const quickButtons: readonly QuickButton[] = [
  { label: '📊 דוח AI', run: openAiReport },
  { label: '🧠 המאמן השני', run: openQuickGen },
]

/**
 * The outer array holds the surfaces and each inner array holds the sections on one surface, so
 * both levels of order show on the page: moving an entry within its group moves it on the surface,
 * and moving a group moves all of its sections together. A section that should stand apart needs a
 * group of its own, as `peakWeekSection` has. Groups follow how the card is read, not the folders:
 * `cardioSection` comes from `daily` but sits with training and food, while `checkinsSection`,
 * from the same folder, sits between chat and meetings. Sections in `marks` belong to the header
 * and aren't repeated here.
 */
export const sections: readonly (readonly Section<Card>[])[] = [
  [injuriesSection, freezeSection, notesSection, profileSection],
  [paymentsSection, packageSection, debtsSection, receiptsSection, splitSection],
  [peakWeekSection],
  [trainingSection, menuSection, eatenSection, logSection, cardioSection],
  [cycleSection, progressSection, measurementsSection, albumSection],
  [chatSection, checkinsSection, meetingsSection],
]
