/** The app's icon: the coach's picture on a square of his colour. Always made of the picture as he chose it. */

export const FRAME = '#0d0e11'

/** Of the square's side. */
const ROUND = 0.225
const MARGIN = 0.16

/** A picture from the web, or of this device. Null: it can't be loaded, or has no size, as some drawings. */
export async function pictureOf(address: string): Promise<HTMLImageElement | null> {
  const picture = new Image()
  picture.crossOrigin = 'anonymous' // else the icon could not be taken out of its canvas
  picture.src = address
  await picture.decode().catch(() => {})
  return picture.naturalWidth && picture.naturalHeight ? picture : null
}

export function composeIcon(
  canvas: HTMLCanvasElement,
  { frame, picture }: { frame: string; picture: HTMLImageElement | null },
): void {
  const side = canvas.width
  const context = canvas.getContext('2d')!
  context.clearRect(0, 0, side, side)
  context.save()
  context.beginPath()
  context.roundRect(0, 0, side, side, side * ROUND)
  context.clip()
  context.fillStyle = frame || FRAME
  context.fillRect(0, 0, side, side)
  if (picture) {
    const room = side * (1 - 2 * MARGIN)
    const scale = Math.min(room / picture.naturalWidth, room / picture.naturalHeight)
    const [width, height] = [picture.naturalWidth * scale, picture.naturalHeight * scale]
    context.drawImage(picture, (side - width) / 2, (side - height) / 2, width, height)
  } else {
    context.fillStyle = '#ffffff59'
    context.font = `900 ${side * MARGIN}px "Heebo Variable", sans-serif`
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.fillText('בחר תמונה', side / 2, side / 2)
  }
  context.restore()
}

/** As phones take it. */
export async function renderIconBlob(frame: string, picture: HTMLImageElement): Promise<Blob | null> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 512, height: 512 })
  composeIcon(canvas, { frame, picture })
  return new Promise((done) => canvas.toBlob(done, 'image/png'))
}
