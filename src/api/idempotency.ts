import { getPageValues, savePageValue } from '@/platform/pageStorage'
import { randomId } from '@/platform/randomId'

/** A request without a response so far. It is stored with these names. */
interface Unanswered {
  area: string
  /** The idempotency key. */
  mark: string
  since: number
  /** Number of attempts that are running. */
  underWay: number
}

/** How long a retry gets the same key, in ms. The server stores its responses for longer. */
const retryPeriod = 3600_000

/** Survives a reload, as forms do: tapping "确定" again must not save twice. */
const unanswered = new Map(
  ((getPageValues('app').unanswered as [string, Unanswered][] | undefined) ?? []).map(([request, stored]) => [
    request,
    { ...stored, underWay: 0 },
  ]),
)
const save = () => savePageValue('app', 'unanswered', [...unanswered])

/** Requests are stored as hashes, since some have a password. */
function hash(text: string) {
  let [one, other] = [0x811c9dc5, 0x9747b28c]
  for (let index = 0; index < text.length; index++) {
    one = Math.imul(one ^ text.charCodeAt(index), 0x01000193)
    other = Math.imul(other ^ text.charCodeAt(index), 0x5bd1e995)
    other ^= other >>> 15
  }
  return `${one} ${other}`
}

const latestOfArea = new Map<string, Unanswered>()

/** Times of submits always rise, even if the phone sets its clock back. */
let lastSubmit = (getPageValues('app').lastTap as number | undefined) ?? 0
function nextSubmitTime() {
  lastSubmit = Math.max(Date.now(), lastSubmit + 1)
  savePageValue('app', 'lastTap', lastSubmit)
  return lastSubmit
}

/**
 * Forms that are being saved, with the number of requests that each has sent to an address. New requests belong to
 * the last one. The others wait for a response.
 */
const submittedForms: { id: string; sentAt: number; requestCounts: Map<string, number> }[] = []

/**
 * Call this before a request, and the returned function after its response: further requests then belong to the same
 * form again, even if another form was submitted in the meantime.
 */
export function captureForm() {
  const form = submittedForms.at(-1)
  return () => {
    if (form && submittedForms.includes(form))
      submittedForms.push(...submittedForms.splice(submittedForms.indexOf(form), 1))
  }
}

/**
 * Saves a form. Its requests keep their idempotency keys until all of them have succeeded, even if the user edits the
 * form and submits it again: the server then changes the record that it has saved, and adds no second one.
 */
export async function submitForm<Answer>(id: string, save: () => Promise<Answer>) {
  const form = { id, sentAt: nextSubmitTime(), requestCounts: new Map<string, number>() }
  submittedForms.push(form)
  try {
    return await save()
  } finally {
    submittedForms.splice(submittedForms.indexOf(form), 1)
  }
}

/** Keys of forms that were closed without a response and filled in again alike, by address and key of the new form. */
const reusedKeys = new Map<string, string>()

/** The key has a number, since a form may send several requests to one address. */
function formKey(address: string) {
  const form = submittedForms.at(-1)
  if (!form) return
  const count = (form.requestCounts.get(address) ?? 0) + 1
  form.requestCounts.set(address, count)
  return { key: `${form.id}-${count}`, sentAt: form.sentAt }
}

/**
 * Gives a request that changes something an idempotency key. Retries get the same key until a response has arrived,
 * so that the server runs the request once, whether its response was lost or the user tapped twice. `areaName` names
 * the user and the part of the app.
 */
export function trackRequest(
  areaName: string,
  address: string,
  content: string,
  /** False for requests that the app sends by itself while a form may be saving. */
  { isOfForm = true } = {},
) {
  const [area, request] = [areaName, `${areaName} ${address} ${content}`].map(hash)
  const ofForm = isOfForm ? formKey(address) : undefined
  const known = unanswered.get(request)
  const isRetry = !!known && (known.underWay > 0 || known.since > Date.now() - retryPeriod)
  const formRequest = `${address} ${ofForm?.key}`
  if (isRetry && ofForm) reusedKeys.set(formRequest, known.mark)
  const key = reusedKeys.get(formRequest) ?? ofForm?.key
  const pending = isRetry ? known : { area, mark: key ?? randomId(), since: Date.now(), underWay: 0 }
  unanswered.set(request, pending)
  latestOfArea.set(area, pending)

  return {
    key: pending.mark,
    /** For forms it also says whether the content has changed since the last attempt, and which version is newer. */
    header: ofForm ? [pending.mark, hash(content).replace(' ', '_'), ofForm.sentAt].join(';') : pending.mark,
    /** Whether a later request of the area was sent: a retry could undo what that one has changed. */
    isSuperseded: () => latestOfArea.get(area) !== pending,
    begin() {
      pending.underWay++
      save()
    },
    end(isAnswered: boolean) {
      pending.underWay--
      if (!isAnswered) return
      // Earlier requests of the area are not retried after this one. If a user stars a record (without a response),
      // unstars it and stars it again, the last request needs a key of its own. So do earlier versions of a form.
      for (const [hashed, other] of unanswered)
        if (other.mark === pending.mark || (!isRetry && other.area === area && !other.underWay))
          unanswered.delete(hashed)
      save()
    },
  }
}
