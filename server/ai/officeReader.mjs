import { readFile } from 'node:fs/promises'
import { parentPort, workerData } from 'node:worker_threads'
import { parseOfficeAsync } from 'officeparser'

/** Reads the words of one document, in a thread of its own. */
parentPort.postMessage(await parseOfficeAsync(await readFile(workerData)))
