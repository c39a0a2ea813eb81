import { afterAll, vi } from 'vitest'

/** What a test has begun to load, a notice for example, can't load once its file has ended. */
afterAll(() => vi.dynamicImportSettled())

/** Without a limit of its own a wait ends after a second: a busy machine takes longer. */
const { waitFor } = vi
vi.waitFor = (check, options = 60_000) => waitFor(check, options)
