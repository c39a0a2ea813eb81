// In browsers the system's notices belong to this worker: they stay when the app's page is closed.
/** What the app learns as soon as it listens: it was started by the tap. */
let waiting

self.addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(open(event.notification.data))
})

async function open(data) {
  const [app] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  if (app) {
    app.postMessage(data)
    await app.focus()
  } else {
    waiting = data
    await self.clients.openWindow('/')
  }
}

self.addEventListener('message', ({ source }) => {
  if (waiting !== undefined) source.postMessage(waiting)
  waiting = undefined
})
