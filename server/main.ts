import { serve } from './http/serve'
import { openServices } from './services'
import { configurationError, settings } from './settings'
import { isStorageFailure } from './storage/database'

function stop(reason: string) {
  console.error(reason)
  process.exit(1)
}

const mistake = configurationError(settings)
if (mistake) stop(mistake)
try {
  const { url } = await serve(openServices(), { ...settings, isDev: process.argv.includes('--dev') })
  console.log(url)
} catch (error) {
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  stop(`Port ${settings.port} is in use: name another one in PORT`)
}

process.on('uncaughtException', error => {
  console.error(error)
  // With a full disk, people can still read.
  if (!isStorageFailure(error)) process.exit(1)
})
