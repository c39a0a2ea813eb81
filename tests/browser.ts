import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { chromium } from 'playwright-core'

/** Returns the path of an installed browser. */
export function findChromium() {
  for (const name of [process.env.CHROME, 'chromium', 'chromium-browser', 'google-chrome'])
    try {
      if (name) return execFileSync('which', [name], { encoding: 'utf8' }).trim()
    } catch {
      // This browser is not installed.
    }
  const path = chromium.executablePath()
  return existsSync(path) ? path : undefined
}

function options() {
  const executablePath = findChromium()
  if (!executablePath) throw new Error('No Chromium: install it, or set CHROME to its path')
  return {
    executablePath,
    args: [
      '--disable-gpu',
      '--disable-quic',
      '--no-first-run',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
    ],
  }
}

/** Connects to the browser of the test run. Scripts start their own. */
export const openBrowser = () =>
  process.env.JOURNEYS_BROWSER ? chromium.connect(process.env.JOURNEYS_BROWSER) : chromium.launch(options())

/** All tests share one browser: one for each test was too slow on a busy machine. */
export async function setup() {
  const browser = await chromium.launchServer(options())
  process.env.JOURNEYS_BROWSER = browser.wsEndpoint()
  return () => browser.close()
}
