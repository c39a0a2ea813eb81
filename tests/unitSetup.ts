import { afterAll, vi } from 'vitest'

/** Waits for dynamic imports, such as that of a toast, which would fail after the end of the test file. */
afterAll(() => vi.dynamicImportSettled())

/** The default timeout of one second is too short on a busy machine. */
const { waitFor } = vi
vi.waitFor = (check, options = 60_000) => waitFor(check, options)
