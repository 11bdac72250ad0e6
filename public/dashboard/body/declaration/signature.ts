/** A white field for signing with a finger, a pen or a mouse. Sizes are in pixels of the stored picture. */
const WIDTH = 420
const HEIGHT = 130
/** Paper and ink, not the app's colours: the signature is used outside the app. */
const PAPER = '#ffffff'
const INK = '#1a1a5e'

export class Signature {
  /** Whether anything was drawn since the last clear. A press without a move draws nothing. */
  isDrawn = false
  #canvas: HTMLCanvasElement | null = null

  /** Prepares a canvas for signing. Safe to call on every render. */
  attach(canvas: HTMLCanvasElement): void {
    if (canvas === this.#canvas) return
    this.#canvas = canvas
    canvas.width = WIDTH
    canvas.height = HEIGHT
    canvas.onpointerdown = (event) => this.#press(event)
    canvas.onpointermove = (event) => this.#move(event)
    this.clear()
  }

  clear(): void {
    const pen = this.#pen
    pen.fillStyle = PAPER
    pen.fillRect(0, 0, WIDTH, HEIGHT)
    pen.strokeStyle = INK
    pen.lineWidth = 2.2
    pen.lineCap = pen.lineJoin = 'round'
    this.isDrawn = false
  }

  /** Returns the whole field as a data URL. */
  picture = (): string => this.#canvas!.toDataURL('image/png')

  get #pen(): CanvasRenderingContext2D {
    return this.#canvas!.getContext('2d')!
  }

  #press(event: PointerEvent): void {
    this.#canvas!.setPointerCapture(event.pointerId)
    this.#pen.beginPath()
    this.#pen.moveTo(...this.#at(event))
  }

  #move(event: PointerEvent): void {
    if (!this.#canvas!.hasPointerCapture(event.pointerId)) return
    this.#pen.lineTo(...this.#at(event))
    this.#pen.stroke()
    this.isDrawn = true
  }

  /** Converts a pointer position to canvas coordinates: narrow screens show the canvas scaled down. */
  #at({ clientX, clientY }: PointerEvent): [x: number, y: number] {
    const { left, top, width, height } = this.#canvas!.getBoundingClientRect()
    return [((clientX - left) * WIDTH) / width, ((clientY - top) * HEIGHT) / height]
  }
}
