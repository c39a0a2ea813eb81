import type { FieldRule } from 'vant'

const trigger: FieldRule['trigger'] = ['onBlur', 'onChange']

/** Blanks alone are no content. */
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

/** For choices that are stored as numbers: the text "12" is not the choice 12. */
export const requiredNumber = (message: string): FieldRule => ({
  ...required(message),
  validator: value => typeof value === 'number',
})

/** For a line of a form whose value is what is wrong with it: the message shows once there is something. */
export const noProblem: FieldRule[] = [
  { trigger: 'onChange', validator: (problem: string) => problem || true },
]
