/*
 * Edits the rows and columns of a matrix with one piece of code for both. Each side brings its
 * texts, its least number of entries and the function that writes it; a click or a keystroke makes
 * a step, which that function applies to the validation before changeValidation stores the result.
 */
import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { added, removed, renamed, withColumns, withRows } from '#lib/forms/entries.ts'
import { matrixColumnsOf, matrixRowsOf } from '#lib/forms/form.ts'
import type { SectionProps } from '../QuestionSettings.tsx'

/** The statements of a matrix, and what can be chosen for each. */
export function MatrixSection({ question, questions }: SectionProps) {
  const { validation = {} } = question
  // Because of least, the remove button goes away at one row or at two columns, so this panel
  // can't take a side below that.
  const sides = [
    { title: 'Rows', noun: 'row', texts: matrixRowsOf(validation), least: 1, write: withRows },
    {
      title: 'Columns',
      noun: 'column',
      texts: matrixColumnsOf(validation),
      least: 2,
      write: withColumns,
    },
  ]
  return sides.map(({ title, noun, texts, least, write }) => {
    // The steps come from renamed, removed and added and address entries by place, not by text, so
    // two entries with equal words can still be edited apart.
    const change = (step: Parameters<typeof write>[1]) =>
      questions.changeValidation(question, write(validation, step))
    // Used for the labels of the inputs and for the text of a new entry: with three rows, adding
    // one gives "Row 4". An entry whose text is empty is named by noun and place on its remove
    // button.
    const name = noun === 'row' ? 'Row' : 'Column'
    return (
      <FieldGroup key={title} label={title}>
        <div className="flex flex-col gap-2">
          {texts.map((text, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two may be called the same while they are worded.
            <div key={place} className="flex items-center gap-1">
              <Input
                aria-label={`${name} ${place + 1}`}
                value={text}
                onChange={(event) => change(renamed(place, event.target.value))}
              />
              {texts.length > least && (
                <IconButton
                  icon={X}
                  label={`Remove ${text || `${noun} ${place + 1}`}`}
                  onClick={() => change(removed(place))}
                />
              )}
            </div>
          ))}
          <Button
            variant="ghost"
            size="sm"
            className="self-start"
            onClick={() => change(added(`${name} ${texts.length + 1}`))}
          >
            <Plus aria-hidden /> Add {noun}
          </Button>
        </div>
      </FieldGroup>
    )
  })
}
