/** The short intro: the mark appears, cracks and flies apart, and the sign-in page opens behind it. */
import { inAppShell } from '../session/app-shell.ts'
import { type Brand, cachedBrand } from '../session/brand.ts'
import { brandPicture, mark } from '../session/mark.ts'
import { branchCracks, mainCracks, middleOf, type Point, shards } from './cracks.ts'

const stage = document.getElementById('stage')!

paint(cachedBrand())
play()

function paint(brand: Brand | null): void {
  const frame = brand?.frame ?? brand?.color
  const colour = brand?.icon ? frame : brand?.color
  if (colour) stage.style.setProperty('--mark', colour)
  if (frame) stage.style.setProperty('--crack', `color-mix(in srgb, ${frame} 50%, transparent)`)
  stage.append(...shards.map((shard) => shardOf(shard, brand)), cracks())
}

/** A whole copy of the mark, of which only this shard can be seen. */
function shardOf(corners: Point[], brand: Brand | null): HTMLElement {
  const [x, y] = middleOf(corners)
  const shard = document.createElement('div')
  shard.className = 'shard'
  // A hair larger than itself, or the joints would show before anything cracks.
  const grown = corners.map(([cx, cy]) => `${x + (cx - x) * 1.02}% ${y + (cy - y) * 1.02}%`)
  shard.style.clipPath = `polygon(${grown})`
  shard.style.transformOrigin = `${x}% ${y}%`
  shard.style.setProperty('--x', `${(x - 50) * 1.9}%`)
  shard.style.setProperty('--y', `${(y - 50) * 1.9}%`)
  shard.style.setProperty('--turn', `${(x - y) * 3 + 40}deg`)
  shard.append(brand?.icon ? tileOf(brand.icon, brand.full) : mark())
  return shard
}

function tileOf(icon: string, isFull: boolean): HTMLElement {
  const tile = document.createElement('div')
  tile.className = 'icon'
  tile.append(brandPicture(icon, isFull))
  return tile
}

function cracks(): SVGSVGElement {
  const drawing = svg('svg', { viewBox: '0 0 100 100', class: 'cracks' })
  mainCracks.forEach((points, at) => {
    const timing = { after: (at * 37) % 81, takes: 190 + ((at * 17) % 41) }
    drawing.append(line('glow', points, timing), line('sharp', points, timing))
  })
  branchCracks.forEach((points, at) => {
    drawing.append(line('sharp branch', points, { after: 180 + at * 13, takes: 110 + at * 6 }))
  })
  return drawing
}

function line(kind: string, points: Point[], { after, takes }: { after: number; takes: number }) {
  return svg('polyline', {
    class: kind,
    points: points.join(' '),
    pathLength: '1',
    style: `transition: stroke-dashoffset ${takes}ms ease-out ${after}ms`,
  })
}

function svg<Name extends 'svg' | 'polyline'>(name: Name, attributes: Record<string, string>) {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value)
  return element
}

/** In the phone app, whose shell has shown the mark already, the sign-in page comes before anything breaks. */
function play(): void {
  const isShort = inAppShell() || matchMedia('(prefers-reduced-motion: reduce)').matches
  const step = (name: string, at: number) => setTimeout(() => document.body.classList.add(name), at)
  step('shown', 100)
  step('cracked', 900)
  step('shattered', 1500)
  step('gone', isShort ? 650 : 2050)
  setTimeout(() => location.replace('/login/'), isShort ? 900 : 2450)
}
