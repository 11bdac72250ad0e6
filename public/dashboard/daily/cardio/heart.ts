/** The clock's drawing, in a box of 120 by 120: a heart, and in it a dial whose top touches the heart's notch. */
import { svg } from 'lit-html'

export const HEART = 'M60 106C38 89 6 68 6 39A27 27 0 0 1 60 31A27 27 0 0 1 114 39C114 68 82 89 60 106Z'

/** How much of the target is done: around the dial's rim, from its top, clockwise. */
export const arc = (share: number) => svg`
  <circle class="rim" cx="60" cy="51" r="20" />
  ${
    share > 0
      ? svg`<circle
          cx="60" cy="51" r="20" pathLength="100" transform="rotate(-90 60 51)" stroke-dasharray=${`${share * 100} 100`}
        />`
      : ''
  }`
