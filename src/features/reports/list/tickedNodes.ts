import { isPerson, peopleOf, type Organization } from '@/app/people/organization'

/** The chosen people, and the departments all of whose people are chosen, in the order of the company. */
export const tickedNodes = (tree: Organization, chosen: ReadonlySet<string>): string[] =>
  tree.flatMap(node => {
    if (isPerson(node)) return chosen.has(node.id) ? [node.id] : []
    const below = node.sysDeptInfo ?? []
    const people = peopleOf(below)
    const isFull = people.length > 0 && people.every(({ id }) => chosen.has(id))
    return [...(isFull ? [node.id] : []), ...tickedNodes(below, chosen)]
  })
