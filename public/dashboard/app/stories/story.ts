/** Draws a picture that trainees share as a story on social media. `Story` lists its parts from top to bottom. */
import { number } from '../../../../domain/numbers.ts'
import { WORDS } from '../../../brand/wordmark.ts'
import { within } from '../../../device/connection.ts'
import { settings } from '../../../settings.ts'
import { HEIGHT, MIDDLE, Pen, spread, WIDTH } from './pen.ts'

interface Story {
  /** Shown under the product's name. */
  caption: string
  /** The glow behind the large number: its distance from the top, and its colours from the centre outwards. */
  light: { y: number; colours: readonly string[] }
  /** `size` is the emoji's, in px. `share` is the coloured part of the ring: 1 is all of it. */
  ring: { emoji: string; size: number; colour: string; share: number }
  /** The label of the large number. */
  label: string
  value: number
  colours: readonly string[]
  unit: { text: string; size: number; y: number; fill: string }
  capsules: { y: number; list: readonly Capsule[] }
  /** Each function in the list fills one card, given the middle of its width and its top. */
  cards: { y: number; height: number; list: readonly ((pen: Pen, x: number, y: number) => void)[] }
  /** The text at the bottom, in one or two lines. */
  closing: { text: string; y: number }
}

export interface Capsule {
  text: string
  /** For example "255 215 0". */
  rgb: string
  height: number
  size: number
  rim?: boolean
}

const [BOTTOM, RING, NUMBER] = [HEIGHT - 268, HEIGHT * 0.235, HEIGHT * 0.44]

/** Returns the picture as a PNG file. */
export async function drawStory(story: Story): Promise<Blob> {
  await lettersAreThere()
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const pen = new Pen(canvas.getContext('2d')!)
  background(pen, story)
  head(pen, story)
  ring(pen, story.ring)
  numberInTheMiddle(pen, story)
  for (const [index, one] of story.capsules.list.entries()) capsule(pen, one, story.capsules.y + index * 92)
  cards(pen, story.cards)
  drawClosing(pen, story.closing)
  foot(pen)
  return new Promise((done, fail) => {
    canvas.toBlob((picture) => (picture ? done(picture) : fail(new Error('toBlob failed'))), 'image/png')
  })
}

/** Waits for the font, because a canvas draws at once with whatever fonts have loaded. */
async function lettersAreThere(): Promise<void> {
  const letters = document.fonts.load('900 40px "Heebo Variable"', 'אA1').catch(() => {})
  await within(3, letters)
}

function background(pen: Pen, { light }: Story): void {
  const { on } = pen
  on.fillStyle = spread(on.createLinearGradient(0, 0, WIDTH, HEIGHT), ['#0c0d10', '#121316', '#08080a'])
  on.fillRect(0, 0, WIDTH, HEIGHT)
  on.fillStyle = 'rgb(255 255 255 / 2.8%)'
  for (let x = 60; x < WIDTH - 40; x += 46)
    for (let y = 90; y < HEIGHT - 60; y += 46) {
      on.beginPath()
      on.arc(x, y, 1.6, 0, Math.PI * 2)
      on.fill()
    }
  pen.light(light.y, 0, 780, light.colours)
  pen.light(HEIGHT / 2, HEIGHT * 0.3, HEIGHT * 0.62, ['rgb(0 0 0 / 0%)', 'rgb(0 0 0 / 55%)'])
}

function head(pen: Pen, { caption, label }: Story): void {
  const [first, second] = [`${WORDS[0]} `, WORDS[1]]
  const [before, after] = [pen.widthOf(first, 42, 900), pen.widthOf(second, 42, 900)]
  const seam = MIDDLE + (before - after) / 2
  const look = { size: 42, weight: 900, ltr: true }
  pen.write(first, 150, { ...look, x: seam - before / 2 })
  const fill = pen.across(seam, seam + after, ['#FF6B00', '#FFD700'])
  pen.write(second, 150, { ...look, x: seam + after / 2, fill })
  pen.box({ x: MIDDLE - 60, y: 176, width: 120, height: 3, radius: 1.5, fill: 'rgb(255 107 0 / 50%)' })
  pen.write(spaced(caption), 216, { size: 24, fill: 'rgb(255 255 255 / 45%)' })
  pen.write(spaced(label), HEIGHT * 0.355, { size: 32, fill: 'rgb(255 255 255 / 50%)' })
}

/** Spaces the letters out: "ד ו ח   א י מ ו ן". */
const spaced = (text: string): string =>
  text
    .split(' ')
    .map((word) => [...word].join(' '))
    .join('   ')

function ring(pen: Pen, { emoji, size, colour, share }: Story['ring']): void {
  pen.on.shadowColor = colour
  pen.on.shadowBlur = 60
  pen.arc(RING, 96, 1, 'rgb(255 255 255 / 10%)', 8)
  if (share > 0) pen.arc(RING, 96, Math.min(1, share), colour, 8)
  pen.write(emoji, RING + size * 0.37, { size })
}

function numberInTheMiddle(pen: Pen, { value, colours, unit }: Story): void {
  const fill = pen.across(WIDTH * 0.15, WIDTH * 0.85, colours)
  pen.write(number(Math.round(value)), NUMBER, {
    size: 172,
    weight: 900,
    fill,
    ltr: true,
    glow: `${colours[0]}73`,
  })
  pen.write(unit.text, unit.y, unit)
}

function capsule(pen: Pen, { text, rgb, height, size, rim }: Capsule, y: number): void {
  const width = pen.widthOf(text, size) + height
  const line = rim ? `rgb(${rgb} / 45%)` : undefined
  pen.box({ x: MIDDLE - width / 2, y, width, height, radius: height / 2, fill: `rgb(${rgb} / 12%)`, line })
  pen.write(text, y + height / 2 + size * 0.35, { size, fill: `rgb(${rgb})` })
}

const CARD = { width: 268, gap: 26 }

function cards(pen: Pen, { y, height, list }: Story['cards']): void {
  list.forEach((draw, index) => {
    const x = 112 + index * (CARD.width + CARD.gap)
    const [fill, line] = ['rgb(255 255 255 / 5%)', 'rgb(255 255 255 / 10%)']
    pen.box({ x, y, width: CARD.width, height, radius: 26, fill, line })
    draw(pen, x + CARD.width / 2, y)
  })
}

/** The greatest width of a line in the closing text, in px. */
const LINE = 920

function drawClosing(pen: Pen, { text, y }: Story['closing']): void {
  const look = { size: 36, fill: 'rgb(255 255 255 / 82%)' }
  const [first, second] = inTwoLines(text, (words) => pen.widthOf(words, look.size) < LINE)
  pen.write(first, second ? y - HEIGHT * 0.005 : y, look)
  pen.write(second, y - HEIGHT * 0.005 + 48, look)
}

/** Splits a text into two lines. The first line takes as many words as fit. */
function inTwoLines(text: string, fits: (words: string) => boolean): [first: string, second: string] {
  const words = text.split(' ')
  let count = words.length
  while (count > 1 && !fits(words.slice(0, count).join(' '))) count--
  return [words.slice(0, count).join(' '), words.slice(count).join(' ')]
}

const today = () => new Date().toLocaleDateString('he-IL', { day: 'numeric', month: 'long', year: 'numeric' })

/** Draws the date and the platform's handle. The handle is small, because nobody shares an advertisement. */
function foot(pen: Pen): void {
  const fill = pen.across(MIDDLE - 200, MIDDLE + 200, ['#FF6B0000', '#FF6B00', '#FF6B0000'])
  pen.box({ x: MIDDLE - 200, y: BOTTOM, width: 400, height: 4, radius: 2, fill })
  pen.write(today(), BOTTOM + 54, { size: 30, fill: 'rgb(255 255 255 / 60%)' })
  const { zvTag } = settings
  if (!zvTag) return
  pen.write('אשמח שתתייג אותנו 🙏', BOTTOM + 92, { size: 22, fill: 'rgb(255 255 255 / 60%)' })
  const [y, width] = [BOTTOM + 112, pen.widthOf(zvTag, 26, 800) + 40]
  pen.on.shadowColor = 'rgb(0 0 0 / 40%)'
  pen.on.shadowBlur = 12
  pen.on.shadowOffsetY = 3
  pen.box({ x: MIDDLE - width / 2, y, width, height: 46, radius: 23, fill: 'rgb(255 255 255 / 92%)' })
  pen.on.shadowOffsetY = 0
  pen.write(zvTag, y + 32, { size: 26, weight: 800, fill: '#111318', ltr: true })
}
