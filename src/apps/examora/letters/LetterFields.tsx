/*
 * Edits the subject and text of a letter that the parent holds. Nothing typed is kept here: each
 * change hands a whole new letter to onChange, and the fields show it once the parent passes it
 * back. The buttons at the bottom put placeholders into the text, not into the subject.
 */
import { Braces } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { candidateTemplateVariables } from '#lib/assessments/candidateLetters.ts'

/**
 * A caller may pass an object with more fields than these two. Changes spread the old letter
 * first, so the further fields survive.
 */
export interface Letter {
  subject: string
  body: string
}

interface LetterFieldsProps {
  letter: Letter
  onChange: (letter: Letter) => void
}

/** A letter with the names that stand for each candidate's own words. */
export function LetterFields({ letter, onChange }: LetterFieldsProps) {
  const body = useRef<HTMLTextAreaElement>(null)
  // Puts the key in place of the selection, or at the cursor where nothing is selected. With the
  // text “Dear ,” and the cursor at 5, the key lands between “Dear ” and the comma.
  const put = (key: string) => {
    // Where the textarea is not there, both ends fall back to the length of the text, and the key
    // is appended.
    const { selectionStart: at = letter.body.length, selectionEnd: to = at } = body.current ?? {}
    onChange({ ...letter, body: letter.body.slice(0, at) + key + letter.body.slice(to) })
    // The press took the focus to the button; this gives it back so that typing can go on.
    body.current?.focus()
  }
  return (
    <div className="flex min-w-0 flex-col gap-4">
      <Field label="Subject">
        <Input
          required
          maxLength={500}
          value={letter.subject}
          onValueChange={(subject) => onChange({ ...letter, subject })}
        />
      </Field>
      <Field label="Letter">
        <Textarea
          ref={body}
          required
          rows={11}
          maxLength={20_000}
          value={letter.body}
          onChange={({ target }) => onChange({ ...letter, body: target.value })}
        />
      </Field>
      <div className="flex flex-wrap items-center gap-1">
        <Braces aria-hidden className="mr-1 size-4 text-muted-foreground" />
        {candidateTemplateVariables.map(({ key, label, example }) => (
          <Button
            key={key}
            type="button"
            variant="outline"
            size="sm"
            title={`${key}: ${example}`}
            onClick={() => put(key)}
          >
            {label}
          </Button>
        ))}
      </div>
    </div>
  )
}
