/**
 * `npm run clips`: draws the clips and still pictures of exercises whose data has changed. `exercise-clips/README.md`
 * explains the data. Needs ffmpeg.
 *
 * Ids or parts of names choose exercises. `--sheet` makes only contact sheets; `--view=90` looks
 * from another side, and `--unnamed` hides the names. `--draft` writes clips beside the sheets instead of into `public/`.
 */
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { faultsOf } from '../exercise-clips/check.ts'
import { codeOf, type Drawn, drawClip, drawSheet } from '../exercise-clips/drawing/film.ts'
import { exercises } from '../exercise-clips/exercises/index.ts'

interface Row {
  id: number
  name: string
  english: string
  muscle_details: { id: number }[]
}

/** Not committed. */
const SHEETS = '.data-sheets'
const PER_SHEET = 6

const words = process.argv.slice(2)
const view = words.find((word) => word.startsWith('--view='))?.slice(7)
const wanted = words.filter((word) => !word.startsWith('--'))
const chosen = (JSON.parse(readFileSync('public/data/strength_exercises.json', 'utf8')) as Row[])
  .filter(({ id }) => exercises[id])
  .filter((row) => !wanted.length || wanted.some((word) => isMeant(row, word)))
  .map(
    (row): Drawn => ({
      ...row,
      muscles: row.muscle_details.map(({ id }) => id),
      exercise: exercises[row.id]!,
    }),
  )

function isMeant({ id, name, english }: Row, word: string): boolean {
  if (/^\d+$/.test(word)) return id === Number(word)
  return name.includes(word) || english.toLowerCase().includes(word.toLowerCase())
}

if (!chosen.length) console.log('No exercise with data matches.')
for (const { id, english, exercise } of chosen)
  for (const fault of faultsOf(exercise)) console.log(`${id} ${english}: ${fault}`)
if (words.includes('--sheet')) await makeSheets()
else await makeClips()

async function makeSheets() {
  mkdirSync(SHEETS, { recursive: true })
  for (let i = 0; i < chosen.length; i += PER_SHEET) {
    const some = chosen
      .slice(i, i + PER_SHEET)
      .map((drawn) => (view ? { ...drawn, exercise: { ...drawn.exercise, view: Number(view) } } : drawn))
    const file = `${SHEETS}/${some.length === 1 ? some[0]!.id : `${some[0]!.id}-${some.at(-1)!.id}`}.png`
    await drawSheet(some, file, !words.includes('--unnamed'))
    console.log(file)
  }
}

async function makeClips() {
  const folder = words.includes('--draft') ? SHEETS : 'public'
  mkdirSync(`${folder}/videos`, { recursive: true })
  mkdirSync(`${folder}/thumbs`, { recursive: true })
  const waiting = chosen.map((drawn) => ({
    drawn,
    video: `${folder}/videos/${drawn.id}.mp4`,
    thumb: `${folder}/thumbs/${drawn.id}.jpg`,
  }))
  // While ffmpeg stores one clip, the next is drawn.
  const lane = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) await makeClip(next)
  }
  await Promise.all([lane(), lane()])
}

async function makeClip({ drawn, video, thumb }: { drawn: Drawn; video: string; thumb: string }) {
  if (existsSync(thumb) && existsSync(video) && readFileSync(video).includes(codeOf(drawn))) return
  await drawClip(drawn, `${video}.new`, thumb)
  renameSync(`${video}.new`, video) // a command that was stopped leaves no half clip
  console.log(`${video}  ${Math.round(readFileSync(video).length / 1024)} KB  ${drawn.english}`)
}
