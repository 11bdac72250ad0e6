/** The circumferences that trainees measure themselves. The coach's are in another table, `body_measurements`. */
import { app } from '../../state.ts'

const MEASURED_FIELDS: readonly (readonly [key: string, label: string])[] = [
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

/** The fields to show. Hips are only for women. */
export const girthFields = () =>
  MEASURED_FIELDS.filter(([key]) => key !== 'hips' || app.clientData?.gender === 'female')
