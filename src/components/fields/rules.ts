import type { FieldRule } from 'vant'

const trigger: FieldRule['trigger'] = ['onBlur', 'onChange']

/** White space alone is refused. */
export const required = (message: string): FieldRule => ({
  required: true,
  message,
  trigger,
  validator: value => typeof value !== 'string' || value.trim() !== '',
})

export const valid = (test: (text: string) => boolean, message: string): FieldRule => ({
  validator: test,
  message,
  trigger,
})

/** For options with numeric values: the text "12" is refused. */
export const requiredNumber = (message: string): FieldRule => ({
  ...required(message),
  validator: value => typeof value === 'number',
})

/** For form fields whose value is an error message, or empty if there is no error. */
export const noProblem: FieldRule[] = [
  { trigger: 'onChange', validator: (problem: string) => problem || true },
]
