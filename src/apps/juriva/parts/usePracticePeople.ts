import { usePeople } from '#core/talk/usePeople.ts'
import { isSample } from '../records/sampled.ts'
import { samplePeople } from '../records/samples/people.ts'

/** The names of colleagues, those of the sample practice included. */
export function usePracticePeople(ids: readonly (string | null | undefined)[]) {
  const person = usePeople(ids.filter((id) => !isSample(id)))
  return (id: string | null | undefined): string =>
    id ? (samplePeople[id] ?? person(id).name) : 'Nobody yet'
}
