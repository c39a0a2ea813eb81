import type { FieldRule } from 'vant'
import { required } from '@/components/fields/rules'
import { isPhoneNumber } from './rules'

export const valid = (test: (text: string) => boolean, message: string): FieldRule => ({
  validator: test,
  message,
  trigger: ['onBlur', 'onChange'],
})

export const phoneRules = [required('请输入手机号'), valid(isPhoneNumber, '手机号格式不正确')]
