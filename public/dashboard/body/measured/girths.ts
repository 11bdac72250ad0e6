/** The circumferences that a trainee takes of himself. His coach takes his own, under names of his own. */
import { app } from '../../state.ts'

const MEAS_FIELDS: readonly (readonly [key: string, label: string])[] = [
  ['right_arm_relax', 'יד ימין — רפוי'],
  ['right_arm_flex', 'יד ימין — פלקס'],
  ['left_arm_relax', 'יד שמאל — רפוי'],
  ['left_arm_flex', 'יד שמאל — פלקס'],
  ['right_quad', 'רגל ימין 4 ראשי'],
  ['left_quad', 'רגל שמאל 4 ראשי'],
  ['right_ham', 'אמסטרינג ימין'],
  ['left_ham', 'אמסטרינג שמאל'],
  ['shoulders', 'היקף כתפיים'],
  ['waist', 'היקף מותן (בקו טבור)'],
  ['hips', 'היקף ישבן'],
]

/** Those that he is asked for: hips are a woman's. */
export const girthFields = () =>
  MEAS_FIELDS.filter(([key]) => key !== 'hips' || app.clientData?.gender === 'female')
