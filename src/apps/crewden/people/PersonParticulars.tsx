/*
 * Lists the facts of a whole record as pairs of label and value, with the notes below them. Each
 * value is first brought to text or to nothing, and a single test while drawing then leaves out
 * whatever is empty.
 */
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { readList } from '#lib/read.ts'
import { wordsOf } from '../records/module.ts'
import type { WholePerson } from '../records/people.ts'

/** What HR knows of somebody, without what is empty. */
export function PersonParticulars({ person }: { person: WholePerson }) {
  const { day: writeDay } = useNotation()
  // Keeps a missing date from reaching the notation, and gives undefined so that the fact is left
  // out.
  const day = (value: string | null | undefined) => (value ? writeDay(value) : undefined)
  // The order here is the order on the page. A person without skills gives an empty list, which
  // joins to an empty text and is dropped like a missing value.
  const facts: [string, string | null | undefined][] = [
    ['Employment', wordsOf(person.employment_type)],
    ['First day', day(person.hire_date)],
    ['Last day', day(person.termination_date)],
    ['Born', day(person.date_of_birth)],
    ['Gender', person.gender],
    ['Nationality', person.nationality],
    ['Skills', readList(person.skills).join(', ')],
  ]
  return (
    <Section title="Particulars">
      <dl className="grid grid-cols-[repeat(auto-fill,minmax(10rem,1fr))] gap-x-6 gap-y-3">
        {facts.map(
          ([label, value]) =>
            value && (
              <div key={label}>
                <dt className="text-muted-foreground text-xs">{label}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
      {person.notes && (
        <p className="whitespace-pre-line rounded-md bg-muted p-3">{person.notes}</p>
      )}
    </Section>
  )
}
