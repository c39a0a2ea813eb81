import { spawnSync } from 'node:child_process'
import { findChromium } from '../tests/browser'

/** This script installs Chromium for the tests if there is none. */
const installers = [
  // Debian's package.
  'apt-get update && apt-get install -y --no-install-recommends chromium fonts-noto-cjk',
  'npx playwright-core install --with-deps chromium',
]

for (const command of installers) if (!findChromium()) spawnSync(command, { shell: true, stdio: 'inherit' })
if (!findChromium()) {
  console.error('The tests need Chromium. Install it, or set CHROME to its path.')
  process.exitCode = 1
}
