/** Draws a picture for phone stories: a finished workout. */
import { HEIGHT, type Pen } from './pen.ts'
import { type Capsule, drawStory } from './story.ts'

export interface WorkoutSummary {
  /** In kg. */
  volume: number
  totalSets: number
  exerciseCount: number
  minutes: number
  /** The name of the plan's day, or empty. */
  dayName: string
  /** The emoji of something that weighs as much as the volume. */
  emoji: string
  /** A sentence about the volume, such as "like lifting a horse". The picture ends with it. */
  milestone: string
  /** The volume compared with the last workout of the same plan day. Null without a comparison. */
  trend: 'up' | 'down' | 'same' | 'first' | null
  /** The size of the change, never negative. `trend` gives its direction. */
  trendPercent: number
}

const COLOURS = ['#FF6B00', '#FF9500', '#FFD700']

export const renderWorkoutShareImage = (workout: WorkoutSummary): Promise<Blob> =>
  drawStory({
    caption: 'דוח אימון',
    light: {
      y: HEIGHT * 0.4,
      colours: ['rgb(255 107 0 / 30%)', 'rgb(255 107 0 / 9%)', 'rgb(255 107 0 / 0%)'],
    },
    ring: { emoji: workout.emoji || '💪', size: 108, colour: '#FF8C00', share: 1 },
    label: 'נפח אימון כולל',
    value: workout.volume,
    colours: COLOURS,
    unit: { text: 'ק ״ ג', size: 40, y: HEIGHT * 0.475, fill: 'rgb(255 255 255 / 75%)' },
    capsules: { y: HEIGHT * 0.515, list: [...dayOf(workout), ...comparison(workout)] },
    cards: {
      y: HEIGHT * 0.6,
      height: 210,
      list: [
        figure(workout.totalSets, 'סטים'),
        figure(workout.exerciseCount, 'תרגילים'),
        figure(workout.minutes, 'דקות'),
      ],
    },
    closing: { text: workout.milestone, y: HEIGHT * 0.76 },
  })

const dayOf = ({ dayName }: WorkoutSummary): Capsule[] =>
  dayName ? [{ text: dayName, rgb: '255 255 255', height: 56, size: 34 }] : []

function comparison({ trend, trendPercent }: WorkoutSummary): Capsule[] {
  const look = { height: 60, size: 34 }
  switch (trend) {
    case 'up':
      return [{ ...look, text: `↑ ${trendPercent}%  מהאימון הקודם`, rgb: '74 222 128' }]
    case 'down':
      return [{ ...look, text: `↓ ${trendPercent}%  מהאימון הקודם`, rgb: '248 113 113' }]
    case 'same':
      return [{ ...look, text: '⟷  זהה לאימון הקודם', rgb: '203 213 225' }]
    case 'first':
      return [{ ...look, text: '⭐  האימון הראשון ביום הזה', rgb: '255 215 0' }]
    default:
      return []
  }
}

const figure = (count: number, name: string) => (pen: Pen, x: number, y: number) => {
  pen.write(String(count), y + 108, { size: 78, weight: 900, fill: '#FF8C00', x, ltr: true })
  pen.write(name, y + 162, { size: 32, fill: 'rgb(255 255 255 / 70%)', x })
}
