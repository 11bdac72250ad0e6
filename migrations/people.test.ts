import { afterAll } from 'vitest'
import { testDatabase } from '../tests/database.ts'
import { addPeople, coach, deputy, studioCoach, trainee } from '../tests/people.ts'
import { whoMay } from './access.ts'

const db = await testDatabase()
await addPeople(db)
afterAll(() => db.close())

const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }

whoMay(db, {
  clients: {
    row: { email: trainee, coach_email: coach, studio_owner_email: coach, ...period },
    change: { phone: '050-1234567' },
    read: 'trainee coach deputy studio-coach owner',
    insert: 'coach owner',
    update: 'trainee coach owner',
    delete: 'coach owner',
  },
  studio_coaches: {
    row: { studio_owner_email: coach, coach_email: studioCoach },
    change: { status: 'left' },
    read: 'coach studio-coach owner',
    insert: 'nobody',
    update: 'nobody',
    delete: 'coach owner',
  },
  coach_deputies: {
    row: { senior_email: coach, deputy_email: deputy },
    change: { active: false },
    read: 'coach deputy owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
})
