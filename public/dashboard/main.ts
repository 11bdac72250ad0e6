/** The trainee's app. */
import { draw, drawnBy } from '../ui/draw.ts'
import { onTab } from './home/go.ts'
import { tabs } from './places.ts'
import { page, stage } from './start/stage.ts'
import { init } from './start/start.ts'

drawnBy(() => draw('page', page()))
onTab((name) => tabs.find((tab) => tab.name === name)?.opened?.(stage.today))
void init()
