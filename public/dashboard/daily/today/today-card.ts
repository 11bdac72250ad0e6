/** Summarises today: workout, food, steps and streak, with a button for the next step. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted, number } from '../../../../domain/numbers.ts'
import { runOfDays } from '../../../../domain/week.ts'
import { longDate } from '../../../ui/dates.ts'
import { keepInView } from '../../../ui/keep-in-view.ts'
import { coachingIsFrozen, contentIsLocked, mayRenew, periodWords } from '../../app/coaching/period.ts'
import { hasCoach, isSelfServe, NO_COACH } from '../../coach.ts'
import { foodReading, getRemaining, targetsOn } from '../../food/day/day.ts'
import { switchTab } from '../../go.ts'
import type { AppSection } from '../../parts.ts'
import { logs, plan, trainingPlanLocal, workoutLogs } from '../../read.ts'
import { app, type Today } from '../../state.ts'
import { STEPS_GOAL, stepsReading, stepsToday } from '../steps/steps.ts'
import './today.css'

export const todayCard: AppSection = { id: 'today-card', view }

/** Label, value, the text below the value, and the colour tone. */
type Tile = readonly [label: string, value: string, more: string, tone: string]

/**
 * The set merges several logs of one date, so two workouts on a day count as one day of the
 * streak.
 */
const workoutStreak = (today: Today): number =>
  runOfDays(new Set(workoutLogs().map(({ log_date }) => log_date)), today.date)

function view(today: Today): TemplateResult {
  const hasTrained = workoutLogs().some(({ log_date }) => log_date === today.date)
  // Worked out once and passed to both the food tile and the button, so the two can't disagree.
  const left = caloriesLeft(today)
  const tiles = [food(today, left), steps(), streak(workoutStreak(today))]
  // The workout tile is drawn apart from the other three because it becomes a button when there is
  // a plan to scroll to.
  return html`
    <section id="today-card" class="card glow">
      <header><h2>${greeting()}</h2><span class="quiet">${longDate(today.date)}</span></header>
      <div class="figures">
        ${workoutTile(workout(hasTrained))}
        ${tiles.map((tile) => html`<div class=${`tile ${tile[3]}`}>${words(tile)}</div>`)}
      </div>
      ${next(hasTrained, left)}
    </section>`
}

const words = ([label, value, more]: Tile) =>
  html`<span>${label}</span><b class="num">${value}</b><span>${more}</span>`

/** The plan is far down the page, so a press scrolls there. */
const workoutTile = (tile: Tile): TemplateResult =>
  hasPlan()
    ? html`<button type="button" class=${`tile ${tile[3]}`} @click=${showPlan}>${words(tile)}</button>`
    : html`<div class=${`tile ${tile[3]}`}>${words(tile)}</div>`

const showPlan = () => keepInView('plan-training-section')

function greeting(): string {
  const hour = new Date().getHours()
  // The first match wins: 11 to 16 is midday, 17 to 21 evening, 22 and 23 night, and earlier hours
  // get the morning greeting.
  const words = hour < 11 ? 'בוקר טוב' : hour < 17 ? 'צהריים טובים' : hour < 22 ? 'ערב טוב' : 'לילה טוב'
  // Only the first word of the name is used. A missing or blank name leaves out the comma as well.
  const name = app.clientData?.name?.trim().split(' ')[0]
  return `${words}${name ? `, ${name}` : ''} 👋`
}

/** Null without a target, or while today's food log hasn't loaded. */
const caloriesLeft = (today: Today): number | null =>
  targetsOn(today).calories && foodReading(today) === 'read' ? getRemaining(today).calories : null

const hasPlan = (): boolean => trainingPlanLocal().length > 0

/**
 * The order of the checks decides which state shows. Unloaded logs come first, since a finished
 * workout can't be ruled out without them. A finished one then wins over a locked or frozen
 * period, so the praise remains.
 */
function workout(hasTrained: boolean): Tile {
  const label = '🏋️ אימון היום'
  if (!logs.of(app)) return [label, '—', '', 'calm']
  if (hasTrained) return [label, '✓ הושלם', 'כל הכבוד!', 'good']
  if (contentIsLocked())
    return [label, '🔒 נעול', mayRenew() ? `עד חידוש ${periodWords().the}` : NO_COACH, 'calm']
  if (coachingIsFrozen()) return [label, '❄️ מוקפא', '', 'calm']
  if (hasPlan()) return [label, 'מחכה לך', 'לחץ להתחלה למטה', 'accent']
  // Reached only without a local plan. "No plan" may be said only after the plan has loaded; until
  // then the tile shows a dash.
  if (!plan.of(app)) return [label, '—', '', 'calm']
  return [label, 'אין תוכנית', isSelfServe() ? 'בנה לעצמך' : hasCoach() ? 'פנה למאמן' : '', 'accent']
}

function food(today: Today, left: number | null): Tile {
  const target = targetsOn(today).calories
  if (!target) return ['🍽️ תזונה', '—', 'לא הוגדר יעד', 'calm']
  const more = `מתוך ${number(target)} קק"ל`
  // Null means unknown and gives a dash, while 0 is a real result and is shown. Below 0, such as
  // -150, the target is exceeded and the tone turns bad.
  return left === null
    ? ['🍽️ נותרו היום', '—', more, 'calm']
    : ['🍽️ נותרו היום', number(left), more, left < 0 ? 'bad' : '']
}

function steps(): Tile {
  const label = '🚶 צעדים'
  const aim = `יעד: ${number(STEPS_GOAL)}`
  // A dash instead of 0 while the count is unknown, but the goal is shown in any case because it
  // is fixed.
  if (stepsReading() !== 'read') return [label, '—', aim, 'calm']
  const count = stepsToday()
  return count >= STEPS_GOAL
    ? [label, number(count), '🎯 יעד הושג!', 'good']
    : [label, number(count), aim, '']
}

function streak(days: number): Tile {
  const label = '🔥 רצף אימונים'
  // Without the logs a streak of 0 would mean nothing, so the tile doesn't claim that there is
  // none.
  if (!logs.of(app)) return [label, '—', '', 'calm']
  if (!days) return [label, 'אין רצף', 'התחל היום', '']
  // One or two days still get the encouragement to start; the gold tone begins at three.
  return days < 3
    ? [label, counted(days, 'יום אחד', 'ימים'), 'התחל היום', '']
    : [label, counted(days, 'יום אחד', 'ימים'), 'אלוף! שמור על זה', 'gold']
}

/**
 * Offers at most one step, the workout before food. After training with 600 calories left, the
 * button leads to the food tab; with 0, less or an unknown number there is no button.
 */
function next(hasTrained: boolean, left: number | null): TemplateResult | typeof nothing {
  if (contentIsLocked()) return nothing // the training plan and the menu stay closed until the trainee renews
  // A frozen period skips the workout but not the food button below.
  if (!hasTrained && hasPlan() && !coachingIsFrozen()) return button('▶ לאימון של היום', showPlan)
  return left !== null && left > 0 ? button('🍽️ מה עוד לאכול היום?', () => switchTab('nutrition')) : nothing
}

const button = (text: string, go: () => unknown): TemplateResult =>
  html`<button type="button" class="button main tall" @click=${go}>${text}</button>`
