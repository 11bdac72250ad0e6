/**
 * Runs before each test file that shares a process with others, and resets the modules, clock and globals they changed.
 */
import { vi } from 'vitest'

vi.resetModules()
vi.useRealTimers()
vi.unstubAllGlobals()
vi.mock('../public/settings.ts', () => ({ settings: { backendUrl: 'http://127.0.0.1' } }))
