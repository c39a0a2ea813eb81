import { mkdirSync, writeFileSync } from 'node:fs'
import type { Reporter, TestModule } from 'vitest/node'

/** Prints a summary in the last line, and stores the failed files for a second run. */
export default class SummaryReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]) {
    const tests = modules.flatMap(module => [...module.children.allTests()])
    const count = (state: string) => tests.filter(test => test.result().state === state).length
    const failed = modules.filter(module => module.state() === 'failed')
    const broken = failed.filter(module => !module.children.size).length
    console.log(`tests: ${count('passed')} passed, ${count('failed') + broken} failed`)
    mkdirSync('.cache', { recursive: true })
    writeFileSync('.cache/failed', failed.map(module => module.relativeModuleId).join('\n'))
  }
}
