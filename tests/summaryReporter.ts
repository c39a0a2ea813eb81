import { mkdirSync, writeFileSync } from 'node:fs'
import type { Reporter, SerializedError, TestModule } from 'vitest/node'

/** Prints a summary in the last line, and stores the failed files, which `npm test` runs again. */
export default class SummaryReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly SerializedError[]) {
    const tests = modules.flatMap(module => [...module.children.allTests()])
    const count = (state: string) => tests.filter(test => test.result().state === state).length
    const failed = modules.filter(module => module.state() === 'failed')
    const broken = failed.filter(module => !module.children.size).length
    console.log(`tests: ${count('passed')} passed, ${count('failed') + broken} failed`)
    // A file that crashed is still pending. One with an error outside of its tests has passed.
    const toRepeat = modules.filter(
      module =>
        !['passed', 'skipped'].includes(module.state()) ||
        errors.some(error => error.VITEST_TEST_PATH === module.moduleId),
    )
    mkdirSync('.cache', { recursive: true })
    writeFileSync('.cache/failed', toRepeat.map(module => module.relativeModuleId).join('\n'))
  }
}
