import { z } from 'zod'
import { addressProblem, isBareAddress, splitAddresses } from '../../src/app/formatting/mailAddresses'
import { listQuery } from '../http/responses'
import { requiredText, id, oneOf, paths } from '../http/fields'

const search = z.string().max(200).optional()

export const mailsQuery = listQuery({
  boxType: oneOf(0, 1, 2).default(2),
  readed: oneOf(0, 1).optional(),
  emailUserId: z.string().max(64).optional(),
  emailType: z.string().max(64).optional(),
  searchValue: search,
})
export type MailsQuery = z.output<typeof mailsQuery>

export const accountsQuery = listQuery({ searchValue: search })
export type AccountsQuery = z.output<typeof accountsQuery>

/** Addresses, each with an optional name before it. */
const addresses = z
  .string()
  .max(50_000)
  .default('')
  .superRefine((text, { addIssue }) => {
    const message = addressProblem(splitAddresses(text))
    if (message) addIssue({ code: 'custom', message })
  })

/** `boxType` 0: store as draft, 1: send. The sender's address comes from the account. */
export const mailForm = z.object({
  receiveAddr: addresses,
  carbonAddr: addresses,
  subject: requiredText(500),
  content: requiredText(3_000_000),
  attachment: paths,
  boxType: oneOf(0, 1),
  emailUserId: id,
})
export type MailForm = z.output<typeof mailForm>

/** Marks a mail as read, or enables or disables an account. */
export const stateChange = z.union([
  z.object({ id, readed: oneOf(1) }),
  z.object({ id, status: oneOf(0, 1) }),
])

/** Invisible characters, or letters of another script, could imitate a colleague's address. */
const isPlainAscii = (address: string) => /^[!-~]*$/.test(address)

/** The authorization code is required, but not stored: nothing signs in with it. */
export const accountForm = z.object({
  emailType: requiredText(64),
  emailAddress: requiredText(200).refine(
    address => isPlainAscii(address) && isBareAddress(address),
    '请输入正确的邮箱地址',
  ),
  emailAuthcode: requiredText(500),
})
export const changedAccount = accountForm.extend({ id })
export type AccountForm = z.output<typeof accountForm>
