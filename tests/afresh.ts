/** Before each file of a process that takes several: it finds no module, clock or global as another one left it. */
import { vi } from 'vitest'

vi.resetModules()
vi.useRealTimers()
vi.unstubAllGlobals()
