/*
 * Sends requests through the server to the photo-plan function, with a replacement for the AI that
 * records what it is sent and returns the answers queued for it. `answerWith` queues an answer and
 * `ask` posts the request that uses it. The exercise library is replaced once for all tests and
 * deleted by the one about an empty library, so tests that need the AI to answer must stand before
 * that one. The last two tests call the analysis and the week's split directly, without the
 * server.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, deputy, otherCoach, owner, studioCoach, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { analyze, splitSkeleton } from './body.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { ai } = standIns(server.settings)
// Clears the recorded requests, so that each test can count its own.
beforeEach(() => ai.reset())

/**
 * Spaces around the first name and the missing sub-groups are deliberate: the prompt must show the
 * name trimmed, and a single group without a slash.
 */
const exercises = [
  { name: ' לחיצת חזה במוט ', muscle_group: 'חזה', sub_muscle_group: 'חזה אמצעי' },
  { name: 'חתירה בכבל', muscle_group: 'גב', sub_muscle_group: null },
  { name: 'סקוואט', muscle_group: '4 ראשי', sub_muscle_group: null },
]
await db.sql`delete from exercises`
await db.sql`insert into exercises ${db.sql(exercises)}`

const photo = { media_type: 'image/png', data: 'AAAA' }
/**
 * `more` comes last, so a test can replace the photos as well as add fields.
 */
const ask = async (who: string, more = {}) => {
  const asked = { client_email: trainee, images: [photo], ...more }
  const { status, body } = await server.post(who, '/functions/v1/photo-plan', asked)
  return { status, ...(body as { error?: string; plan?: { day: string; exercises: object[] }[] }) }
}
/**
 * A string is sent as it is, for answers that aren't pure JSON.
 */
const answerWith = (plan: unknown) =>
  ai.next({
    body: { content: [{ type: 'text', text: typeof plan === 'string' ? plan : JSON.stringify(plan) }] },
  })

test('only the owner, the trainee’s coach and the deputies who see the trainee may ask', async () => {
  for (const who of [owner, coach, deputy]) expect([who, (await ask(who)).status]).toEqual([who, 200])
  // Forgets the three allowed requests, so that the count at the end covers the refused ones
  // alone.
  ai.reset()
  for (const who of [otherCoach, studioCoach, trainee])
    expect(await ask(who)).toEqual({ status: 403, error: 'אין הרשאה למתאמן הזה' })
  expect(await ask('guest')).toEqual({ status: 401, error: 'unauthorized' })
  // This coach has no access either, yet gets a 400: photos are checked before the trainee is
  // looked up.
  expect(await ask(otherCoach, { images: [] })).toEqual({ status: 400, error: 'no images' })
  expect(ai.sent).toHaveLength(0)
})

test('the AI gets four photos, the findings and the library, and gaps in its answer are filled', async () => {
  await db.sql`insert into signed_documents (client_email, doc_type, answers)
    values (${trainee}, 'health_declaration', '{"ניתוח?": "כן", "סוכרת?": "לא"}')`
  // 110 / 85 is about 1.29, below the 1.4 for men, who are assumed when no gender is given. The
  // leg isn't measured, so there is no note.
  const answer = await ask(coach, {
    days: 2,
    goal: 'cut',
    measurements: { waist: 85, shoulders: 110 },
    images: Array(5).fill(photo),
  })
  expect(answer).toMatchObject({ status: 200, weak_points: ['כתפיים', 'גב'], notes: [] })
  expect(answer.plan!.map(({ day }) => day)).toEqual(['Push (דחיפה)', 'Pull (משיכה)'])
  const { system, messages } = ai.sent[0]!.body as { system: string; messages: { content: object[] }[] }
  // Four of the five photos, then the order as text.
  expect(messages[0]!.content).toHaveLength(5)
  expect(messages[0]!.content[3]).toEqual({ type: 'image', source: { type: 'base64', ...photo } })
  expect(system).toContain('\nלחיצת חזה במוט [חזה/חזה אמצעי]\nחתירה בכבל [גב]\n')
  expect(system).toContain('reps_min 6 ו-reps_max 12')
  // The declaration ends the prompt, and the question answered with "no" is left out.
  expect(system).toMatch(/\n\| ניתוח\?$/)

  // Tests several repairs at once: text and a code fence around the list, a space after the name,
  // an unknown type of set, and no other fields.
  answerWith(
    'בבקשה:\n```json\n[{"day":"א","exercises":[{"name":"סקוואט ","sets":[{"set_type":"timed"}]}]}]\n```',
  )
  expect((await ask(coach)).plan).toEqual([
    {
      day: 'א',
      muscles: [],
      exercises: [
        {
          name: 'סקוואט',
          sets: [{ set_type: 'working', reps_min: 8, reps_max: 12, recommended_kg: 0 }],
          technique: 'none',
          rest_time: 90,
          video_url: '',
          description: '',
          linked_next: false,
        },
      ],
    },
  ])
})

test('one unknown exercise or technique refuses the whole plan', async () => {
  // Fills in empty sets, which are accepted, so that each case fails for its own reason alone.
  const day = (...exercises: object[]) => [
    { day: 'א', exercises: exercises.map((one) => ({ sets: [], ...one })) },
  ]
  const known = { name: 'סקוואט' }
  const cases: [answer: unknown, error: string][] = [
    [day(known, { name: 'דמיוני' }, { name: 'דמיוני' }, { name: 'אחר' }), 'שלא במאגר: דמיוני, אחר. נסה שוב.'],
    [day(known, { ...known, technique: 'magic' }), 'טכניקה לא חוקית: magic'],
    [day({ ...known, sets: '3×8' }), 'תרגיל ללא סטים.'],
    [[{ day: 'א' }], 'מבנה יום שגוי.'],
    [[null], 'מבנה יום שגוי.'],
    [[], 'הפלט אינו רשימת ימים.'],
    [{ day: 'א' }, 'הפלט אינו רשימת ימים.'],
    ['אשמח לעזור!', '(JSON שבור). נסה שוב.'],
  ]
  for (const [answer, error] of cases) {
    answerWith(answer)
    expect(await ask(coach)).toEqual({ status: 422, error: expect.stringContaining(error) })
  }
  // An error of the AI service becomes a 502 that passes on its text.
  ai.next({ status: 529, body: 'busy' })
  expect(await ask(coach)).toEqual({ status: 502, error: 'AI error: busy' })
})

test('doesn’t ask the AI without a library: it could only invent names', async () => {
  // First the library can't be read, then it is empty. Both must stop the request before the AI is
  // asked.
  await db.sql`alter table exercises rename to out_of_reach`
  expect((await ask(coach)).status).toBe(500)
  await db.sql`alter table out_of_reach rename to exercises`
  await db.sql`delete from exercises`
  expect(await ask(coach)).toMatchObject({ status: 500, error: expect.stringContaining('מאגר התרגילים ריק') })
  expect(ai.sent).toHaveLength(0)
})

test('finds weak muscles from the measurements, with separate limits for men and women', () => {
  const girths = { waist: 0, leg: 0, shoulders: 0, arm: 0, iliac: 0 }
  const weak = (measured: Partial<typeof girths>, isWoman = false) =>
    analyze({ ...girths, ...measured }, isWoman).weak.join()
  const notes = (leg: number, isWoman: boolean) =>
    analyze({ ...girths, waist: 80, leg }, isWoman).notes.length
  expect(weak({})).toBe('')
  // Without a waist there is no ratio, so even an arm of 1 cm isn't called weak.
  expect(weak({ shoulders: 110, arm: 1, iliac: 1 })).toBe('')
  // The same ratio of about 1.29 is under the men's limit of 1.4 but over the women's 1.25.
  expect([weak({ waist: 85, shoulders: 110 }), weak({ waist: 85, shoulders: 110 }, true)]).toEqual([
    'כתפיים,גב',
    '',
  ])
  // 0.44 and 1.29 are just under the limits of 0.45 and 1.3. An arm at exactly 0.45 passes, and
  // the iliac girth isn't judged for women.
  expect(weak({ waist: 100, arm: 44, iliac: 129 })).toBe('יד קדמית,יד אחורית,ישבן')
  expect(weak({ waist: 100, arm: 45, iliac: 129 }, true)).toBe('')
  // The waist must exceed the leg by more than 20 for men and 12 for women. With a waist of 80, a
  // leg of 60 or 68 is exactly at the limit and gives no note.
  expect([notes(60, false), notes(59, false), notes(68, true), notes(67, true)]).toEqual([0, 1, 0, 1])
})

test('a week has two to six days, four by default', () => {
  // 0 and NaN count as not given and become 4, while 1 is raised to 2 and 9 lowered to 6.
  expect([0, 1, 5, 9, Number.NaN].map((days) => splitSkeleton(days, false).length)).toEqual([4, 2, 5, 6, 4])
})
