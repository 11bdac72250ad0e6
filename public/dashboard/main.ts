/** Starts the trainee's app. */
import { draw, drawnBy } from '../ui/draw.ts'
import { page, stage } from './app/start/stage.ts'
import { init } from './app/start/start.ts'
import { onTab } from './go.ts'
import { tabs } from './places.ts'

drawnBy(() => draw('page', page()))
// `stage.today` is read when a tab opens, not here. A tab without `opened` does nothing.
onTab((name) => tabs.find((tab) => tab.name === name)?.opened?.(stage.today))
// Comes last, so that drawing and the tab listener are already set when the start begins.
void init()
