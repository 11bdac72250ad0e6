/** The lobby's sections for growing the business: referrals, and former trainees who could come back. */
import { shownSections, viewsOf } from '../../../ui/sections.ts'
import { coachReferral } from './coaches.ts'
import { pendingReferrals } from './pending.ts'
import { referralSettings } from './programme.ts'
import { winBack } from './win-back.ts'

const sections = [referralSettings, coachReferral, pendingReferrals, winBack]

export const growthView = (lobby: object): unknown => viewsOf(shownSections(sections, lobby))
