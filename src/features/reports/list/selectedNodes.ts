import { isPerson, peopleOf, type Organization } from '@/app/people/organization'

/** Returns the selected people, and the departments in which everybody is selected. */
export const selectedNodes = (tree: Organization, chosen: ReadonlySet<string>): string[] =>
  tree.flatMap(node => {
    if (isPerson(node)) return chosen.has(node.id) ? [node.id] : []
    const below = node.sysDeptInfo ?? []
    const people = peopleOf(below)
    const isFull = people.length > 0 && people.every(({ id }) => chosen.has(id))
    return [...(isFull ? [node.id] : []), ...selectedNodes(below, chosen)]
  })
