import { mkdirSync, writeFileSync } from 'node:fs'
import type { Reporter, TestModule } from 'vitest/node'

/** Ends the run with one plain line for whoever reads only that, and leaves the names of failed files for a second try. */
export default class ClosingLine implements Reporter {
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
