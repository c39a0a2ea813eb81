import { serve } from './serve'
import { openServices } from './services'
import { checkSettings, settings } from './settings'

checkSettings(settings)
const { url } = await serve(openServices(), { ...settings, dev: process.argv.includes('--dev') })
console.log(url)
