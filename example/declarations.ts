/** Adds the health declarations that trainees sign when they join. Some have not signed yet. */
import { readFileSync } from 'node:fs'
import type { ISql as Sql } from 'postgres'
import { HEALTH_QUESTIONS } from '../domain/health-declaration.ts'
import { addRows } from './rows.ts'
import type { Trainee } from './trainees.ts'

const unsigned: Trainee[] = ['tomer', 'michal', 'noga', 'ben', 'gal.k1990', 'liat', 'moti']

/** The questions, counted from 1, that a trainee answered with yes. */
const yes: Partial<Record<Trainee, number[]>> = {
  dana: [5],
  maya: [5],
  eitan: [4, 5, 6],
  lior: [6],
  zehava: [4, 6],
  svetlana: [6],
  tal: [7],
}

const signatures = [1, 2, 3].map((hand) => {
  const drawing = readFileSync(new URL(`pictures/signature-${hand}.png`, import.meta.url), 'base64')
  return `data:image/png;base64,${drawing}`
})

export async function declarations(sql: Sql) {
  // Their coach sees only what was signed since they agreed to train together.
  await sql`update clients set agreed_at = created_at where agreed_at is not null`
  const people = await sql<{ email: string; name: string; coach_email: string; created_at: Date }[]>`
    select email, name, coach_email, created_at from clients where name is not null order by email`
  const signed = people.flatMap(({ email, name, coach_email, created_at }, i) => {
    const trainee = email.split('@')[0] as Trainee
    if (unsigned.includes(trainee)) return []
    return [
      {
        client_email: email,
        coach_email,
        doc_type: 'health_declaration',
        full_name: name,
        id_number: i % 4 ? String(301_442_918 + i * 7_301_117).padStart(9, '0') : null,
        answers: Object.fromEntries(
          HEALTH_QUESTIONS.map((question, index) => [
            question,
            yes[trainee]?.includes(index + 1) ? 'כן' : 'לא',
          ]),
        ),
        signature_data: signatures[i % signatures.length],
        // Some joined today. A signature from tonight would hide the one that they give now.
        signed_at: new Date(Math.min(created_at.getTime() + 20 * 3_600_000, Date.now())),
      },
    ]
  })
  await addRows(sql, 'signed_documents', signed)
}
