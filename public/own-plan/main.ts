/** The page on which trainees without a coach write their own plan and menu, in the editors that coaches use. */
import { draw, drawnBy } from '../ui/draw.ts'
import { page, start } from './page.ts'

drawnBy(() => draw('page', page()))
void start()
