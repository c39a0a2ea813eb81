import { afterAll, vi } from 'vitest'

/** What a test has begun to load, a notice for example, can't load once its file has ended. */
afterAll(() => vi.dynamicImportSettled())
