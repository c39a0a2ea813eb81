import { readFile } from 'node:fs/promises'
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads'

/** Bytes that reading one document may take: 50 MB of a packed one need that much. */
const mostMemory = 500 * 1024 * 1024

/** Prints the words of one document. The process ends when it takes too much, as a small packed file can. */
if (isMainThread) {
  const [, , file, longest] = process.argv
  // What a reader prints itself is no part of the text.
  const reader = new Worker(new URL(import.meta.url), { workerData: file, stdout: true })
  reader.on('message', text => process.stdout.write(text.slice(0, Number(longest)), () => process.exit()))
  setInterval(() => {
    if (process.memoryUsage.rss() < mostMemory) return
    console.error('It takes too much memory')
    process.exit(1)
  }, 20)
} else {
  const { parseOfficeAsync } = await import('officeparser')
  parentPort.postMessage(await parseOfficeAsync(await readFile(workerData)))
}
