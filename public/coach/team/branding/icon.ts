/** Draws the app's icon: the coach's picture on a coloured square. Every change starts from the original picture. */

export const FRAME = '#0d0e11'

/** The radius of the corners and the margin around the picture, as fractions of the square's side. */
const ROUND = 0.225
const MARGIN = 0.16

/** Loads a picture from the web or this device. Null if that fails, or if it has no size, as some SVG files. */
export async function pictureOf(address: string): Promise<HTMLImageElement | null> {
  const picture = new Image()
  picture.crossOrigin = 'anonymous' // otherwise the browser refuses to export the canvas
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

/** Renders the icon as a PNG file for phones' home screens. */
export async function renderIconBlob(frame: string, picture: HTMLImageElement): Promise<Blob | null> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 512, height: 512 })
  composeIcon(canvas, { frame, picture })
  return new Promise((done) => canvas.toBlob(done, 'image/png'))
}
