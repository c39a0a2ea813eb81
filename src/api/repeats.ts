import { recall, remember } from '@/platform/pageMemory'
import { randomId } from '@/platform/randomId'

interface Unanswered {
  area: string
  mark: string
  since: number
  /** How many times it is on its way just now. */
  underWay: number
}

/** The server remembers its answers for longer. */
const lifetime = 3600_000

/** They outlast a reload, as the forms do: whoever taps "确定" again must not save twice. */
const unanswered = new Map(
  ((recall('app').unanswered as [string, Unanswered][] | undefined) ?? []).map(([request, held]) => [
    request,
    { ...held, underWay: 0 },
  ]),
)
const keep = () => remember('app', 'unanswered', [...unanswered])

/** What is kept of a request: some carry a password. */
function digest(text: string) {
  let [one, other] = [0x811c9dc5, 0x9747b28c]
  for (let index = 0; index < text.length; index++) {
    one = Math.imul(one ^ text.charCodeAt(index), 0x01000193)
    other = Math.imul(other ^ text.charCodeAt(index), 0x5bd1e995)
    other ^= other >>> 15
  }
  return `${one} ${other}`
}

/** The latest request of each area. */
const latest = new Map<string, Unanswered>()

/** A phone may set its clock back: what was sent later still counts as later. */
let lastTap = (recall('app').lastTap as number | undefined) ?? 0
function nextTap() {
  lastTap = Math.max(Date.now(), lastTap + 1)
  remember('app', 'lastTap', lastTap)
  return lastTap
}

/**
 * The forms that are being saved, with the time of the tap and how often each address was asked. The last one is at
 * work, the others wait for an answer.
 */
const forms: { id: string; sentAt: number; asked: Map<string, number> }[] = []

/** For a request: what its form does after the answer is still part of it, also when another one is saved meanwhile. */
export function formAtWork() {
  const form = forms.at(-1)
  return () => {
    if (form && forms.includes(form)) forms.push(...forms.splice(forms.indexOf(form), 1))
  }
}

/**
 * Saves a form. Until the server has said yes to all of it, what it sends keeps its marks, also when the user changes
 * the form and sends it again: the server then changes what it has saved, and makes no second record.
 */
export async function asForm<Answer>(id: string, save: () => Promise<Answer>) {
  const form = { id, sentAt: nextTap(), asked: new Map<string, number>() }
  forms.push(form)
  try {
    return await save()
  } finally {
    forms.splice(forms.indexOf(form), 1)
  }
}

/** Marks of forms that were closed without an answer and filled in once more, by address and mark of the new ones. */
const takenOver = new Map<string, string>()

/** The mark of a form's request: it may ask the same address several times, each for something of its own. */
function markOfForm(address: string) {
  const form = forms.at(-1)
  if (!form) return
  const count = (form.asked.get(address) ?? 0) + 1
  form.asked.set(address, count)
  return { mark: `${form.id}-${count}`, sentAt: form.sentAt }
}

/**
 * Gives a request that changes something its mark, and the same one again until an answer has come: the server
 * then does it once, whether its answer was lost or the user tapped twice. `area` says whose request it is, and
 * in which part of the app.
 */
export function markRequest(
  areaName: string,
  address: string,
  content: string,
  /** What the app sends by itself is no part of the form that is being saved meanwhile. */
  { isOfForm = true } = {},
) {
  const [area, request] = [areaName, `${areaName} ${address} ${content}`].map(digest)
  const ofForm = isOfForm ? markOfForm(address) : undefined
  const known = unanswered.get(request)
  const isRepeated = !!known && (known.underWay > 0 || known.since > Date.now() - lifetime)
  const place = `${address} ${ofForm?.mark}`
  if (isRepeated && ofForm) takenOver.set(place, known.mark)
  const mark = takenOver.get(place) ?? ofForm?.mark
  const held = isRepeated ? known : { area, mark: mark ?? randomId(), since: Date.now(), underWay: 0 }
  unanswered.set(request, held)
  latest.set(area, held)

  return {
    mark: held.mark,
    /** For the server: of a form it wants to know whether the user has changed it since, and which text is newer. */
    header: ofForm ? [held.mark, digest(content).replace(' ', '_'), ofForm.sentAt].join(';') : held.mark,
    /** Another one of its area has gone out since: sent again, it could undo what that one did. */
    isOvertaken: () => latest.get(area) !== held,
    begin() {
      held.underWay++
      keep()
    },
    end(isAnswered: boolean) {
      held.underWay--
      if (!isAnswered) return
      // After another request the same one counts as new: whoever marks, unmarks and marks again wants it marked.
      // So do the earlier texts of a form.
      for (const [key, other] of unanswered)
        if (other.mark === held.mark || (!isRepeated && other.area === area && !other.underWay))
          unanswered.delete(key)
      keep()
    },
  }
}
