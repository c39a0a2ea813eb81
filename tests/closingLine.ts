import type { Reporter, TestModule } from 'vitest/node'

/** Ends the run with one plain line for whoever reads only that. */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]) {
    const tests = modules.flatMap(module => [...module.children.allTests()])
    const count = (state: string) => tests.filter(test => test.result().state === state).length
    for (const test of tests)
      if (test.diagnostic()?.flaky) console.log(`passed at the second try: ${test.fullName}`)
    const broken = modules.filter(module => module.state() === 'failed' && !module.children.size).length
    console.log(`tests: ${count('passed')} passed, ${count('failed') + broken} failed`)
  }
}
