/** Draws on a story picture. Texts are centred on `x`, with their baseline at `y`, in px from the top. */
export const WIDTH = 1080
export const HEIGHT = 1920
export const MIDDLE = WIDTH / 2

type Fill = string | CanvasGradient

interface Writing {
  size: number
  weight?: number
  fill?: Fill
  x?: number
  /** For numbers with units, and names in Latin letters. */
  ltr?: boolean
  /** The colour of a glow around the letters. */
  glow?: string
}

interface Box {
  x: number
  y: number
  width: number
  height: number
  radius: number
  fill?: Fill
  line?: string
}

export class Pen {
  constructor(readonly on: CanvasRenderingContext2D) {}

  write(
    text: string,
    y: number,
    { size, weight = 700, fill = '#fff', x = MIDDLE, ltr, glow }: Writing,
  ): void {
    const { on } = this
    this.letters(size, weight)
    on.direction = ltr ? 'ltr' : 'rtl'
    on.textAlign = 'center'
    on.fillStyle = fill
    on.shadowColor = glow ?? 'transparent'
    on.shadowBlur = glow ? 44 : 0
    on.fillText(text, x, y)
    on.shadowColor = 'transparent'
  }

  widthOf(text: string, size: number, weight = 700): number {
    this.letters(size, weight)
    return this.on.measureText(text).width
  }

  box({ x, y, width, height, radius, fill, line }: Box): void {
    const { on } = this
    on.beginPath()
    on.roundRect(x, y, width, height, radius)
    if (fill) {
      on.fillStyle = fill
      on.fill()
    }
    if (line) {
      on.strokeStyle = line
      on.lineWidth = 2
      on.stroke()
    }
  }

  /** Draws part of a circle, clockwise from the top. */
  arc(y: number, radius: number, share: number, line: string, width: number): void {
    const { on } = this
    on.beginPath()
    on.arc(MIDDLE, y, radius, -Math.PI / 2, Math.PI * (2 * share - 0.5))
    on.strokeStyle = line
    on.lineWidth = width
    on.lineCap = 'round'
    on.stroke()
  }

  /** Returns a horizontal gradient. */
  across(from: number, to: number, colours: readonly string[]): CanvasGradient {
    return spread(this.on.createLinearGradient(from, 0, to, 0), colours)
  }

  /** Fills the whole picture with a radial gradient. */
  light(y: number, from: number, to: number, colours: readonly string[]): void {
    this.on.fillStyle = spread(this.on.createRadialGradient(MIDDLE, y, from, MIDDLE, y, to), colours)
    this.on.fillRect(0, 0, WIDTH, HEIGHT)
  }

  private letters(size: number, weight: number): void {
    this.on.font = `${weight} ${size}px "Heebo Variable", Heebo, sans-serif`
  }
}

export function spread(gradient: CanvasGradient, colours: readonly string[]): CanvasGradient {
  for (const [index, colour] of colours.entries()) gradient.addColorStop(index / (colours.length - 1), colour)
  return gradient
}
