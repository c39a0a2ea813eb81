import { execFileSync } from 'node:child_process'
import { chromium } from 'playwright-core'

function findChromium() {
  for (const name of [process.env.CHROME, 'chromium', 'chromium-browser', 'google-chrome'])
    try {
      if (name) return execFileSync('which', [name], { encoding: 'utf8' }).trim()
    } catch {
      // Not this one.
    }
  throw new Error('No Chromium: install it (apt-get install chromium) or name it in CHROME')
}

const options = () => ({
  executablePath: findChromium(),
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
})

/** The browser of the whole run, or one of its own for a script. */
export const openBrowser = () =>
  process.env.JOURNEYS_BROWSER ? chromium.connect(process.env.JOURNEYS_BROWSER) : chromium.launch(options())

/** All journeys share one browser: one each was too much for a busy machine. */
export async function setup() {
  const browser = await chromium.launchServer(options())
  process.env.JOURNEYS_BROWSER = browser.wsEndpoint()
  return () => browser.close()
}
