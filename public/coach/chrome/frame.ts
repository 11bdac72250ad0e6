/** The page's frame: the bars, the list of trainees, and the main area with its two places. */
import { html } from 'lit-html'
import { draw } from '../../ui/draw.ts'
import { renderBottomBar } from './bottom-bar.ts'
import './frame.css'
import './room-to-type.css'
import { warnBeforeLeaving } from './leave.ts'
import { watchScroll } from './scroll-top.ts'
import { renderTopBar } from './top-bar.ts'

export function drawFrame(): void {
  draw(
    'page',
    html`
    <div id="page-head"><div id="notice"></div><header id="top-bar" class="top-bar"></header></div>
    <div class="desk">
      <div id="sidebar"></div>
      <main id="main-area" class="page">
        <div id="lobby"></div>
        <div id="card" hidden></div>
      </main>
    </div>
    <div id="scroll-top"></div>
    <div id="bottom-bar" class="only-phone"></div>`,
  )
  renderChrome()
  watchHeight()
  watchScroll()
  warnBeforeLeaving()
}

/** Call it when something that the bars show has changed, such as a count. */
export function renderChrome(): void {
  renderTopBar()
  renderBottomBar()
}

/** The list of trainees begins where the bar ends, however many lines it has. */
function watchHeight(): void {
  const head = document.getElementById('page-head')!
  new ResizeObserver(() =>
    document.documentElement.style.setProperty('--top-bar', `${head.offsetHeight}px`),
  ).observe(head)
}
