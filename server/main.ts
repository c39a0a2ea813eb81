import { serve } from './serve'
import { openServices } from './services'
import { checkSettings, settings } from './settings'

checkSettings(settings)
try {
  const { url } = await serve(openServices(), { ...settings, dev: process.argv.includes('--dev') })
  console.log(url)
} catch (error) {
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  console.error(`Port ${settings.port} is in use: name another one in PORT`)
  process.exit(1)
}
