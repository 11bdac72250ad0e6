/** Measures colours: which text can be read on them, and which colours and logos would vanish on the dark pages. */

/** The lightest surface that carries the accent colour: `--card` in `ui/tokens.css`. */
const GROUND = [22, 21, 20] as const

/** Buttons, lines and icons can be seen from this contrast on. */
const LEAST = 3

type Rgb = readonly number[]

/** Reads a colour of 3 or 6 hex digits. */
export function rgbOf(colour: string): [red: number, green: number, blue: number] {
  const digits = colour.replace(/^#/, '').replace(/^(.)(.)(.)$/, '$1$1$2$2$3$3')
  const part = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16)
  return [part(0), part(2), part(4)]
}

/** Returns the text colour for a background: near-black on a bright one, otherwise white. */
export function inkOn(colour: string): 'dark' | 'white' {
  const [red, green, blue] = rgbOf(colour)
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255 > 0.6 ? 'dark' : 'white'
}

/** The luminance of a colour as WCAG defines it, from 0 to 1. */
const luminance = (rgb: Rgb): number => {
  const [red, green, blue] = rgb.map((part) => {
    const share = part / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

const standsOut = (rgb: Rgb): boolean => (luminance(rgb) + 0.05) / (luminance(GROUND) + 0.05) >= LEAST

/** Lightens a colour of 3 or 6 hex digits until it stands out. */
export function standingOut(colour: string): string {
  const rgb = rgbOf(colour)
  if (standsOut(rgb)) return colour
  const lighter = rgb.map((part) => Math.ceil(part + (255 - part) / 16))
  return standingOut(`#${lighter.map((part) => part.toString(16).padStart(2, '0')).join('')}`)
}

/** In pixels. A small copy is enough to judge a logo. */
const SIZE = 32

/**
 * Handles a picture's `load`: sets the class `dark` if the picture needs a light ground, because it is dark on a transparent
 * ground, or dark all over.
 */
export function markDark({ currentTarget }: Event): void {
  const picture = currentTarget as HTMLImageElement
  const pen = Object.assign(document.createElement('canvas'), { width: SIZE, height: SIZE }).getContext('2d')!
  try {
    pen.drawImage(picture, 0, 0, SIZE, SIZE)
    const { data } = pen.getImageData(0, 0, SIZE, SIZE)
    const pixels = Array.from({ length: SIZE * SIZE }, (_, i) => [...data.subarray(4 * i, 4 * i + 4)])
    const seen = pixels.filter(([, , , opacity]) => opacity! > 127)
    const bright = seen.filter((pixel) => standsOut(pixel.slice(0, 3)))
    picture.classList.toggle('dark', bright.length < seen.length / 10)
  } catch {} // browsers don't let pages read pictures of other sites
}
