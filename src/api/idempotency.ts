import { getPageValues, savePageValue } from '@/platform/pageStorage'
import { randomId } from '@/platform/randomId'

/** A request without a response. Stored on the phone, so the fields can't be renamed. */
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

/** Requests without a response. Stored, since a form that survives a reload must not be saved twice. */
const unanswered = new Map(
  ((getPageValues('app').unanswered as [string, Unanswered][] | undefined) ?? []).map(([request, stored]) => [
    request,
    { ...stored, underWay: 0 },
  ]),
)
const save = () => savePageValue('app', 'unanswered', [...unanswered])

/** Requests are stored as hashes, since some have a password. */
function hash(text: string) {
  let [first, second] = [0x811c9dc5, 0x9747b28c]
  for (let index = 0; index < text.length; index++) {
    first = Math.imul(first ^ text.charCodeAt(index), 0x01000193)
    second = Math.imul(second ^ text.charCodeAt(index), 0x5bd1e995)
    second ^= second >>> 15
  }
  return `${first} ${second}`
}

const latestOfArea = new Map<string, Unanswered>()

/** Each submit gets a later time than the one before, even if the phone sets its clock back. */
let lastSubmit = (getPageValues('app').lastTap as number | undefined) ?? 0
function nextSubmitTime() {
  lastSubmit = Math.max(Date.now(), lastSubmit + 1)
  savePageValue('app', 'lastTap', lastSubmit)
  return lastSubmit
}

/**
 * Forms that are being saved, with the number of requests that each has sent to an address. New requests belong to
 * the last form.
 */
const submittedForms: { id: string; sentAt: number; requestCounts: Map<string, number> }[] = []

/**
 * Remembers the form that sends a request. Call the returned function after the response, so that the form's next
 * requests belong to it, even if another form was submitted in the meantime.
 */
export function captureForm() {
  const form = submittedForms.at(-1)
  return () => {
    if (form && submittedForms.includes(form))
      submittedForms.push(...submittedForms.splice(submittedForms.indexOf(form), 1))
  }
}

/**
 * Saves a form. Callers keep the `id` until this succeeds: if a response was lost and the user submits the form
 * again, even with changes, the server then updates the saved record.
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

/**
 * Idempotency keys of forms that were closed without a response, for forms filled in again with the same content. By
 * address and new key.
 */
const reusedKeys = new Map<string, string>()

/** Numbers the requests of the current form to an address, since each needs a key of its own. */
function nextFormRequest(address: string) {
  const form = submittedForms.at(-1)
  if (!form) return
  const count = (form.requestCounts.get(address) ?? 0) + 1
  form.requestCounts.set(address, count)
  return { key: `${form.id}-${count}`, sentAt: form.sentAt }
}

/**
 * Returns the idempotency key for a request that changes something. Retries get the same key until a response
 * arrives: the server runs the request once, even if its response was lost or the user tapped twice. `areaName` names
 * the session and the part of the app.
 */
export function trackRequest(
  areaName: string,
  address: string,
  content: string,
  /** False for requests that the app sends by itself while a form may be saving. */
  { isOfForm = true } = {},
) {
  const [area, request] = [areaName, `${areaName} ${address} ${content}`].map(hash)
  const formRequest = isOfForm ? nextFormRequest(address) : undefined
  const previous = unanswered.get(request)
  const isRetry = !!previous && (previous.underWay > 0 || previous.since > Date.now() - retryPeriod)
  const addressAndKey = `${address} ${formRequest?.key}`
  if (isRetry && formRequest) reusedKeys.set(addressAndKey, previous.mark)
  const key = reusedKeys.get(addressAndKey) ?? formRequest?.key
  const pending = isRetry ? previous : { area, mark: key ?? randomId(), since: Date.now(), underWay: 0 }
  unanswered.set(request, pending)
  latestOfArea.set(area, pending)

  return {
    key: pending.mark,
    /** Forms add a hash of the content and the time of the submit, so that the server knows the latest version. */
    header: formRequest
      ? [pending.mark, hash(content).replace(' ', '_'), formRequest.sentAt].join(';')
      : pending.mark,
    /** Whether the same part of the app has sent a later request, whose changes a retry could undo. */
    isSuperseded: () => latestOfArea.get(area) !== pending,
    begin() {
      pending.underWay++
      save()
    },
    end(isAnswered: boolean) {
      pending.underWay--
      if (!isAnswered) return
      // Forgets earlier requests of this part of the app: if a user stars a record (without a response), unstars it
      // and stars it again, the last request needs a new key. A form that gets an earlier text again needs one too.
      for (const [requestHash, other] of unanswered)
        if (other.mark === pending.mark || (!isRetry && other.area === area && !other.underWay))
          unanswered.delete(requestHash)
      save()
    },
  }
}
