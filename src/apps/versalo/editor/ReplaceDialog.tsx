/*
 * Asks for words and their replacement, and works out the changed segments while they are typed.
 * Nothing is written here: the finished map goes to onReplace, and the caller stores it.
 */
import { useMemo, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import type { Segment } from '../records/segments.ts'
import { replaceWords } from './replaceWords.ts'

interface ReplaceDialogProps {
  /** Those on screen: a filter narrows them. */
  segments: readonly Segment[]
  sought: string
  onClose: () => void
  onReplace: (changed: Map<string, Partial<Segment>>) => unknown
}

/** Replaces words in all translations at once, such as a term that is called something else now. */
export function ReplaceDialog({ segments, sought: first, onClose, onReplace }: ReplaceDialogProps) {
  // The prop is a starting value. If it changes while the dialog is open, the field keeps what it
  // has.
  const [sought, setSought] = useState(first)
  const [by, setBy] = useState('')
  const [isExact, setExact] = useState(true)
  // The size of this map drives both the button's label and whether it can be pressed, so no match
  // means no submit.
  const changed = useMemo(
    () => replaceWords(segments, { sought, by, isExact }),
    [segments, sought, by, isExact],
  )
  return (
    <FormDialog
      title="Replace in translations"
      description="What was confirmed is to be confirmed again, since its words are others. Locked segments stay."
      submitLabel={changed.size ? `Change ${counted(changed.size, 'segment')}` : 'Change'}
      canSubmit={changed.size > 0}
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // Hands over the very map that the label counted, so the number on the button is the
        // number of segments passed on.
        onReplace(changed)
      }}
    >
      <Field label="Words">
        <Input dir="auto" value={sought} onValueChange={setSought} />
      </Field>
      <Field label="Replace with">
        <Input dir="auto" value={by} onValueChange={setBy} />
      </Field>
      <Checkbox label="Capitals count" checked={isExact} onCheckedChange={setExact} />
    </FormDialog>
  )
}
