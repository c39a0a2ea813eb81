import { randomId } from '@/platform/randomId'

interface Unanswered {
  mark: string
  since: number
  /** How many times it is on its way just now. */
  underWay: number
}

/** The server remembers its answers for longer. */
const lifetime = 3600_000

const areas = new Map<string, Map<string, Unanswered>>()

/**
 * Gives a request that changes something its mark, and the same one again until an answer has come: the server
 * then does it once, whether its answer was lost or the user tapped twice. `area` says whose request it is, and
 * in which part of the app.
 */
export function markRequest(area: string, request: string) {
  const requests = areas.get(area) ?? new Map<string, Unanswered>()
  areas.set(area, requests)

  const known = requests.get(request)
  const isRepeated = !!known && (known.underWay > 0 || known.since > Date.now() - lifetime)
  const held = isRepeated ? known : { mark: randomId(), since: Date.now(), underWay: 0 }
  requests.set(request, held)
  held.underWay++

  return {
    mark: held.mark,
    end(isAnswered: boolean) {
      held.underWay--
      if (!isAnswered) return
      if (requests.get(request) === held) requests.delete(request)
      // After another request the same one counts as new: whoever marks, unmarks and marks again wants it marked.
      if (!isRepeated) requests.forEach((other, key) => !other.underWay && requests.delete(key))
    },
  }
}
