/** The coach panel: a coach's working place, open all day. */
import { drawFrame } from './chrome/frame.ts'
import { init } from './start/start.ts'

drawFrame()
void init()
