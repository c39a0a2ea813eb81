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

/**
 * Gives a request that changes something its mark, and the same one again until an answer has come: the server
 * then does it once, whether its answer was lost or the user tapped twice. `area` says whose request it is, and
 * in which part of the app.
 */
export function markRequest(...names: [area: string, request: string]) {
  const [area, request] = [names[0], names.join(' ')].map(digest)
  const known = unanswered.get(request)
  const isRepeated = !!known && (known.underWay > 0 || known.since > Date.now() - lifetime)
  const held = isRepeated ? known : { area, mark: randomId(), since: Date.now(), underWay: 0 }
  unanswered.set(request, held)
  latest.set(area, held)

  return {
    mark: held.mark,
    /** Another one of its area has gone out since: sent again, it could undo what that one did. */
    isOvertaken: () => latest.get(area) !== held,
    begin() {
      held.underWay++
      keep()
    },
    end(isAnswered: boolean) {
      held.underWay--
      if (!isAnswered) return
      if (unanswered.get(request) === held) unanswered.delete(request)
      // After another request the same one counts as new: whoever marks, unmarks and marks again wants it marked.
      if (!isRepeated)
        for (const [key, other] of unanswered)
          if (other.area === area && !other.underWay) unanswered.delete(key)
      keep()
    },
  }
}
