/*
 * Gathers candidates, a template, a time and a text, and hands them over in one call to
 * writeToCandidates. The candidates come from the caller or from a chooser in the dialog, and
 * nothing can be sent before there is at least one. The letter follows the chosen template until
 * something is typed, and from then on the typed version counts.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { plural } from '#lib/text.ts'
import { CandidateChooser } from '../candidates/CandidateChooser.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useLetters, writeToCandidates } from '../records/messages.ts'
import { type Letter, LetterFields } from './LetterFields.tsx'

interface WriteDialogProps {
  /** Chosen in the dialog where they are missing. */
  candidateIds?: readonly string[]
  /** With which letter it begins. */
  begin?: string
  onClose: () => void
}

/** Writes to one candidate or to many, each by name. */
export function WriteDialog({
  candidateIds: given,
  begin = 'next_steps',
  onClose,
}: WriteDialogProps) {
  const { workspaceId } = useExamora()
  const letters = useLetters(workspaceId)
  // Sent along as the kind, even where the text was rewritten by hand.
  const [key, setKey] = useState(begin)
  // Undefined means untouched. The template is then looked up at each drawing, so it also appears
  // when the letters arrive after the dialog has opened.
  const [typed, setTyped] = useState<Letter>()
  // A local time without a zone, read as the browser's own when sending. At two hours ahead of
  // UTC, 09:00 goes out as 07:00Z. Left empty, no time is passed.
  const [at, setAt] = useState('')
  const [chosen, setChosen] = useState<readonly string[]>([])
  // A given list wins even when it is empty: the chooser stays hidden and sending stays blocked.
  const candidateIds = given ?? chosen
  const letter = typed ?? letters.find((each) => each.key === key) ?? { subject: '', body: '' }
  return (
    <FormDialog
      title={
        candidateIds.length ? `Write to ${plural(candidateIds.length, 'candidate')}` : 'New message'
      }
      canSubmit={candidateIds.length > 0}
      submitLabel="Send"
      size="lg"
      className="grid-cols-1"
      onClose={onClose}
      onSubmit={async () => {
        // Subject and text are passed with their placeholders still in them, because one call
        // covers all the candidates.
        await writeToCandidates({
          workspaceId,
          candidateIds,
          kind: key,
          subject: letter.subject,
          body: letter.body,
          at: at ? new Date(at).toISOString() : undefined,
        })
      }}
    >
      {!given && (
        <CandidateChooser
          chosen={chosen}
          onChoose={({ id }) =>
            setChosen(chosen.includes(id) ? chosen.filter((each) => each !== id) : [...chosen, id])
          }
        />
      )}
      <div className="grid grid-cols-2 gap-4">
        <Field label="Template">
          <Select
            value={key}
            onValueChange={(next) => {
              setKey(next)
              // Without this the typed letter would go on hiding the newly chosen template. Edits
              // to the former one are dropped.
              setTyped(undefined)
            }}
            options={letters.map(({ key: value, name }) => ({ value, label: name }))}
          />
        </Field>
        <Field label="Send" optional help="At once, unless you choose a time.">
          <Input type="datetime-local" value={at} onValueChange={setAt} />
        </Field>
      </div>
      <LetterFields letter={letter} onChange={setTyped} />
    </FormDialog>
  )
}
