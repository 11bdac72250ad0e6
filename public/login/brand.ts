/** Paints the coach's branding over the product's own, before the first frame shows either. */
import { cachedBrand } from '../session/brand.ts'
import { brandPicture, mark } from '../session/mark.ts'
import { inkOn } from './ink.ts'

const brand = cachedBrand()
const frame = brand?.frame ?? brand?.color
const tile = document.getElementById('tile')!

tile.append(brand?.icon ? brandPicture(brand.icon, brand.full) : mark())
if (frame) tile.style.setProperty('--accent', frame)
if (brand?.name) document.getElementById('whose')!.textContent = `${brand.name} · אזור אישי`
if (brand?.color) {
  const root = document.documentElement
  root.style.setProperty('--accent', brand.color)
  if (inkOn(brand.color) === 'dark') root.classList.add('light-accent')
}
