import type { Page } from 'playwright-core'

interface Call {
  plugin: string
  method: string
  options: Record<string, unknown>
}

interface Shell {
  calls: Call[]
  /** Emits an event of a plugin. */
  fire: (plugin: string, event: string, data: unknown) => void
}

/** Responses of the plugins on an Android phone. Plugins without an entry fail. */
export const pluginAnswers: Record<string, Record<string, unknown>> = {
  App: { minimizeApp: null },
  Badge: { isSupported: { isSupported: true }, set: null },
  CapacitorWechat: { initialize: null, auth: { code: 'linxm-wechat' } },
  FileTransfer: { downloadFile: {} },
  FileViewer: { openDocumentFromLocalPath: null },
  Filesystem: {
    mkdir: null,
    rmdir: null,
    readdir: { files: [] },
    getUri: { uri: 'file:///data/app/report.zip' },
    stat: { size: 5 },
  },
  Geolocation: {
    requestPermissions: { location: 'granted' },
    getCurrentPosition: { coords: { latitude: 31.23, longitude: 121.47, accuracy: 20 } },
  },
  LocalNotifications: {
    requestPermissions: { display: 'granted' },
    checkPermissions: { display: 'granted' },
    schedule: { notifications: [] },
    removeAllDeliveredNotifications: null,
    removeDeliveredNotificationsById: null,
  },
  Media: {
    getAlbums: { albums: [] },
    createAlbum: null,
    savePhoto: { identifier: '1' },
    saveVideo: { identifier: '1' },
  },
  SystemBars: { setStyle: null },
}

/** Replaces the bridge between the app and Android. Runs in the page before the app. */
export function installBridge(answers: Record<string, Record<string, unknown>>) {
  const listeners = new Map<string, (data: unknown) => void>()
  const calls: Call[] = []
  const shell: Shell = { calls, fire: (plugin, event, data) => listeners.get(plugin + event)?.(data) }
  Object.assign(window, {
    shell,
    androidBridge: {},
    Capacitor: {
      PluginHeaders: Object.entries(answers).map(([name, methods]) => ({
        name,
        methods: [
          ...Object.keys(methods).map(method => ({ name: method, rtype: 'promise' })),
          { name: 'addListener', rtype: 'callback' },
          { name: 'removeListener', rtype: 'promise' },
        ],
      })),
      async nativePromise(plugin: string, method: string, options: Call['options']) {
        calls.push({ plugin, method, options })
        return answers[plugin][method]
      },
      nativeCallback(plugin: string, _: string, { eventName }: { eventName: string }, listener: () => void) {
        listeners.set(plugin + eventName, listener)
        return Promise.resolve(plugin + eventName)
      },
    },
  })
  return shell
}

/** Takes effect when the phone loads the next page. */
export const runInShell = (phone: Page) => phone.addInitScript(installBridge, pluginAnswers)

/** Waits for a call of a plugin, and returns the options of the last one. */
export async function waitForPluginCall(phone: Page, plugin: string, method: string) {
  const found = await phone.waitForFunction(
    ([plugin, method]) =>
      (window as unknown as { shell: Shell }).shell.calls.findLast(
        call => call.plugin === plugin && call.method === method,
      ),
    [plugin, method],
  )
  return (await found.jsonValue())!.options
}

export const emitPluginEvent = (phone: Page, plugin: string, event: string, data: unknown) =>
  phone.evaluate(
    ([plugin, event, data]) => (window as unknown as { shell: Shell }).shell.fire(plugin, event, data),
    [plugin, event, data] as const,
  )
