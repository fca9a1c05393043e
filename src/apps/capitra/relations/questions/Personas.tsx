/*
 * Shows the persona register as entries that open, each with a two-line head and a body of four
 * boxes. Both the list and the offer to begin with `usualPersonas` work on the same `personas`
 * register. The titles of the boxes repeat the field labels in questions.ts as separate text, so a
 * label changed there has to be changed here too.
 */
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { usualPersonas } from './guidance.ts'
import { personas } from './questions.ts'

/** The kinds of investors, and how to speak with each. */
export default function Personas() {
  // The four lists are optional in InvestorPersona and go to Points as they are, undefined
  // included.
  return (
    <OpenEntries
      register={personas}
      offer={useBeginWith(personas, usualPersonas)}
      head={({ name, summary }) => (
        <span className="block py-1">
          <span className="block truncate">{name}</span>
          <span className="block truncate font-normal text-muted-foreground text-xs">
            {summary}
          </span>
        </span>
      )}
      body={({ motivations, questions, approach, avoid }) => (
        <div className="grid grid-cols-1 gap-3 @3xl/view:grid-cols-2">
          <NoteBox title="What moves them" hue="blue">
            <Points items={motivations} />
          </NoteBox>
          <NoteBox title="What they ask" hue="amber">
            <Points items={questions} mark="?" />
          </NoteBox>
          <NoteBox title="How to speak with them" hue="emerald">
            <Points items={approach} mark="✓" />
          </NoteBox>
          <NoteBox title="What to leave out" hue="rose">
            <Points items={avoid} mark="×" />
          </NoteBox>
        </div>
      )}
    />
  )
}
