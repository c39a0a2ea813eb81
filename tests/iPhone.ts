import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { setTimeout as pause } from 'node:timers/promises'
import { freePort } from './freePort'

/** The Debian packages are `webkit2gtk-driver` and `xvfb`. */
export const hasWebKit = ['WebKitWebDriver', 'Xvfb'].every(name => spawnSync('which', [name]).status === 0)

/** Some libraries check the user agent. Tabs on an iPhone have no notifications. */
const browserOptions = [
  '--user-agent=Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.5 Mobile/15E148 Safari/604.1',
  '--features=-Notifications',
]

const timeout = 20_000
const elementKey = 'element-6066-11e4-a52e-4f735466cecf'

/** Opens the browser engine of iPhones, which has bugs that Chromium doesn't have. Its keyboard is simulated. */
export async function openIPhone() {
  // Xvfb chooses a free display, and prints its number.
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1000x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [display] = (await once(createInterface(screen.stdout), 'line')) as [string]
  const port = await freePort()
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
    env: {
      ...process.env,
      DISPLAY: `:${display}`,
      GDK_BACKEND: 'x11',
      LIBGL_ALWAYS_SOFTWARE: '1',
      // The sandbox does not work in containers.
      WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
    },
    stdio: 'ignore',
  })

  function stop() {
    driver.kill()
    screen.kill()
  }

  async function call<Answer>(method: string, path: string, body?: object) {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, {
      method,
      body: body && JSON.stringify(body),
    })
    const { value } = (await answer.json()) as { value: Answer }
    if (!answer.ok) throw new Error(JSON.stringify(value))
    return value
  }
  async function retry<Answer>(work: () => Promise<Answer>) {
    for (const end = Date.now() + timeout; ; await pause(100))
      try {
        return await work()
      } catch (error) {
        if (Date.now() > end) throw error
      }
  }

  const { sessionId } = await retry(() =>
    call<{ sessionId: string }>('POST', '/session', {
      capabilities: {
        alwaysMatch: { 'webkitgtk:browserOptions': { args: ['--automation', ...browserOptions] } },
      },
    }),
  ).catch((error: unknown) => {
    stop()
    throw error
  })
  const session = `/session/${sessionId}`
  await call('POST', `${session}/window/rect`, { width: 390, height: 844 })

  const placeOf = async (id: string) => JSON.stringify(await call('GET', `${session}/element/${id}/rect`))

  /** Applies an action to the first visible element of an XPath, as soon as the element stops moving. */
  const applyAction = (xpath: string, action: string, body?: object) =>
    retry(async () => {
      const found = await call<Record<string, string>[]>('POST', `${session}/elements`, {
        using: 'xpath',
        value: xpath,
      })
      for (const { [elementKey]: id } of found)
        if (await call<boolean>('GET', `${session}/element/${id}/displayed`)) {
          const place = await placeOf(id)
          await pause(50)
          if (place !== (await placeOf(id))) break
          return action && call('POST', `${session}/element/${id}/${action}`, body)
        }
      throw new Error(`not seen: ${xpath}`)
    })

  const go = (url: string) => call('POST', `${session}/url`, { url })
  /** Runs the body of a function on the page. It may use `await`. */
  const run = <Answer>(script: string, ...args: unknown[]) =>
    call<Answer>('POST', `${session}/execute/sync`, { script, args })

  return {
    go,
    run,
    /** Opens a page with a simulated touch screen and keyboard. */
    async goWithKeyboard(url: string) {
      // Opens an empty page first: properties that are set there stay when the app is written into it.
      await go(new URL('/api/none', url).href)
      await run(
        `history.replaceState(null, '', arguments[0])
        window.visualViewport = Object.assign(new EventTarget(), { height: innerHeight, scale: 1 })
        window.matchMedia = () => ({ matches: true, addEventListener() {} })
        const app = await (await fetch('/')).text()
        document.open()
        document.write(app)
        document.close()`,
        url,
      )
    },
    /** Covers this height (px) of the page, like Safari's keyboard does. */
    raiseKeyboard: (height: number) =>
      run(
        `visualViewport.height = innerHeight - arguments[0]
        visualViewport.dispatchEvent(new Event('resize'))
        await new Promise(requestAnimationFrame)`,
        height,
      ),
    see: (xpath: string) => applyAction(xpath, ''),
    tap: (xpath: string) => applyAction(xpath, 'click', {}),
    type: (xpath: string, text: string) => applyAction(xpath, 'value', { text }),
    async close() {
      await call('DELETE', session).catch(() => {})
      stop()
    },
  }
}
