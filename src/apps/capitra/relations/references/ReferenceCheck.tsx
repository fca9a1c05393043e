/*
 * Lists the people who vouch for the founders as entries that open, and below them the fixed bank
 * of questions by area. An opened entry shows what the person should know and, unless the state is
 * a sample, a button that copies the text made by referenceBrief. The button's state is kept in
 * each ReferenceBody: a successful copy sets `isCopied`, and an effect clears it after two
 * seconds.
 */
import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { counted } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { referenceBrief } from './referenceBrief.ts'
import { type FounderReference, REFERENCE_QUESTION_BANK, references } from './references.ts'
import { REFERENCE_TYPES } from './referenceTypes.ts'

/** The people whom investors will call, and what each should know before. */
export default function ReferenceCheck() {
  // Title and company are joined only where they are filled, so a reference without a company
  // shows no trailing comma.
  return (
    <>
      <OpenEntries
        register={references}
        head={({ name, title, company, category }) => (
          <RowHead title={name} detail={[title, company].filter(Boolean).join(', ')}>
            <LookBadge look={lookOf(REFERENCE_TYPES, category)} />
          </RowHead>
        )}
        body={(reference) => <ReferenceBody reference={reference} />}
      />
      <Section title="What they will be asked">
        <div className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
          {REFERENCE_QUESTION_BANK.map(({ area, questions }) => (
            <NoteBox key={area} title={area}>
              <Points items={questions} mark="?" />
            </NoteBox>
          ))}
        </div>
      </Section>
    </>
  )
}

function ReferenceBody({ reference }: { reference: FounderReference }) {
  // For a sample the copy button isn't rendered at all, so its brief can't be taken from here.
  const { isSample } = useFundraiseState()
  const [isCopied, setIsCopied] = useState(false)
  // Turns "Copied" back into "Copy the brief". The cleanup stops the timer when the entry is
  // unmounted or the state changes first. A second successful copy within the two seconds leaves
  // the state at true, so the effect doesn't run again and the time still counts from the first
  // copy.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setIsCopied(false), 2000)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copyReferenceBrief = async () => {
    // copyText tells whether it worked, so after a failed copy the button doesn't claim "Copied".
    const isDone = await copyText(referenceBrief(reference), `Brief for ${reference.name} copied`)
    setIsCopied(isDone)
  }
  // The type promises a list, but an entry may lack the field, and reading `.length` below would
  // then throw.
  const { anticipatedQuestions = [] } = reference
  // The line of facts drops what is empty before it joins the rest. Zero years count as empty too:
  // `0 && …` gives 0, which filter(Boolean) removes, so no stray 0 appears between the dots.
  return (
    <div className="flex flex-col gap-3">
      <p className="text-muted-foreground">
        {[
          reference.relationship,
          reference.yearsKnown && `known for ${counted(reference.yearsKnown, 'year')}`,
          reference.contactMethod,
        ]
          .filter(Boolean)
          .join(' · ')}
      </p>
      {reference.briefingNotes && <NoteBox title="Tell them">{reference.briefingNotes}</NoteBox>}
      <div className="grid grid-cols-1 gap-3 @3xl/view:grid-cols-2">
        <NoteBox title="What they should stress" hue="emerald">
          <Points items={reference.talkingPoints} />
        </NoteBox>
        <NoteBox title="Not to speak of" hue="rose">
          <Points items={reference.doNots} mark="×" />
        </NoteBox>
      </div>
      {anticipatedQuestions.length > 0 && (
        <NoteBox title="Questions to expect" hue="amber">
          <ul className="flex flex-col gap-2">
            {anticipatedQuestions.map(({ question, suggestedFraming }) => (
              <li key={question}>
                {question}
                <span className="block text-muted-foreground">→ {suggestedFraming}</span>
              </li>
            ))}
          </ul>
        </NoteBox>
      )}
      {reference.proTip && <p>💡 {reference.proTip}</p>}
      {!isSample && (
        <Button variant="outline" size="sm" className="w-fit" onClick={copyReferenceBrief}>
          {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
          {isCopied ? 'Copied' : 'Copy the brief'}
        </Button>
      )}
    </div>
  )
}
