import type { FieldRule } from 'vant'
import { isPhoneNumber } from './rules'

const trigger: FieldRule['trigger'] = ['onBlur', 'onChange']

export const required = (message: string): FieldRule => ({ required: true, message, trigger })
export const valid = (test: (text: string) => boolean, message: string): FieldRule => ({
  validator: test,
  message,
  trigger,
})

export const phoneRules = [required('请输入手机号'), valid(isPhoneNumber, '手机号格式不正确')]
