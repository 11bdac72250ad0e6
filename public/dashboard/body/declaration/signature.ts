/** A white field that he signs in, with a finger, a pen or a mouse. */
const WIDTH = 420
const HEIGHT = 130
/** The colours of ink on paper: the drawing leaves the app. */
const PAPER = '#ffffff'
const INK = '#1a1a5e'

export class Signature {
  /** Something was drawn since it was last white. A press without a move leaves nothing. */
  isDrawn = false
  #canvas: HTMLCanvasElement | null = null

  /** Takes a canvas over: white, and ready for a stroke. */
  arm(canvas: HTMLCanvasElement): void {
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

  /** All of the field, as a data address. */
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

  /** On a narrow screen the field is shown smaller than it is. */
  #at({ clientX, clientY }: PointerEvent): [x: number, y: number] {
    const { left, top, width, height } = this.#canvas!.getBoundingClientRect()
    return [((clientX - left) * WIDTH) / width, ((clientY - top) * HEIGHT) / height]
  }
}
