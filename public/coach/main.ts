/** Starts the coach panel, which coaches keep open all day. */
import { draw, drawnBy } from '../ui/draw.ts'
import { cardView, frame, watchFrame } from './panel/chrome/frame.ts'
import { init } from './panel/start/start.ts'
import { stopped } from './panel/start/stopped.ts'

drawnBy(() => draw('page', stopped.screen ?? frame()))
watchFrame()
void init().then(() => !stopped.screen && cardView.preload())
