/** Draws the product's initials, or the coach's icon, which replaces them on branded pages. */
import type { Brand } from './brand.ts'
import { markDark } from './contrast.ts'

const SVG = 'http://www.w3.org/2000/svg'

export function mark(): SVGSVGElement {
  const drawing = document.createElementNS(SVG, 'svg')
  drawing.setAttribute('viewBox', '64 166 400 180')
  drawing.setAttribute('role', 'img')
  drawing.setAttribute('aria-label', 'ZV')
  const letters = document.createElementNS(SVG, 'path')
  letters.setAttribute(
    'd',
    'M106 166H272L263 210 143 302H237L228 346H64L73 302 193 210H97ZM286 166H342L348 282 408 166H464L366 346H304Z',
  )
  drawing.append(letters)
  return drawing
}

/** Falls back to the initials if the coach's icon doesn't load, for instance on a phone without a connection. */
export function markOf(
  brand: Pick<Brand, 'icon' | 'full'> | null | undefined,
): SVGSVGElement | HTMLImageElement {
  if (!brand?.icon) return mark()
  const picture = new Image()
  picture.alt = ''
  picture.className = brand.full ? 'full' : ''
  picture.onerror = () => picture.replaceWith(mark())
  picture.onload = markDark
  picture.src = brand.icon
  return picture
}
