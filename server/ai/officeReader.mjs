import { readFile } from 'node:fs/promises'
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads'

/** In bytes. Documents that unpack to 10 to 80 MB need this much, depending on their structure. */
const maxMemory = 500 * 1024 * 1024

/** Prints the text of one document. Exits if that takes too much memory, as with some small files. */
if (isMainThread) {
  const [, , file, maxLength] = process.argv
  // With `stdout`, the parser's own output stays out of the text.
  const reader = new Worker(new URL(import.meta.url), { workerData: file, stdout: true })
  reader.on('message', text => process.stdout.write(text.slice(0, Number(maxLength)), () => process.exit()))
  setInterval(() => {
    if (process.memoryUsage.rss() < maxMemory) return
    console.error('It takes too much memory')
    process.exit(1)
  }, 20)
} else {
  const { parseOfficeAsync } = await import('officeparser')
  parentPort.postMessage(await parseOfficeAsync(await readFile(workerData)))
}
