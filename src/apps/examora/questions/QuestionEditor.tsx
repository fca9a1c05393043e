/*
 * Draws the form fields for a question draft and holds no draft state of its own. The parent
 * passes the draft in, and an edit hands a new draft back through onChange. The type decides which
 * fields appear: the answers part covers choices, a number, matrix rows and rankings, while
 * written types get a model answer and a rubric instead. Difficulty, category and tags sit in a
 * separate component that works on the same draft.
 */
import { Plus, X } from 'lucide-react'
import type { Json } from '#core/data/client.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field, OutsideField } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { difficultyLevels, questionTypes } from '#lib/assessments/vocabulary.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { readTags, writeTags } from '#lib/tagText.ts'
import { PictureInput } from '../parts/PictureInput.tsx'
import type { QuestionDraft } from '../records/tests.ts'
import { RubricPicker } from '../rubrics/RubricPicker.tsx'
import {
  hasChoices,
  isWritten,
  listIn,
  movedPlace,
  newOption,
  textIn,
  withType,
} from './questionDraft.ts'

interface QuestionEditorProps {
  draft: QuestionDraft
  /**
   * Receives the whole next draft and not just the changed fields, so a state setter can be passed
   * directly.
   */
  onChange: (draft: QuestionDraft) => void
}

/**
 * Built once on loading, in the order of the vocabulary's own entries.
 */
const types = Object.entries(questionTypes).map(([value, { name }]) => ({ value, label: name }))

/** A question with its answers: which are right stays with the team. */
export function QuestionEditor({ draft, onChange }: QuestionEditorProps) {
  const { type, content, points = 1, explanation, solution = {} } = draft
  // Spreads the draft of the current render. Two calls within one event would both start from that
  // same draft and the second would undo the first, so fields that change together must go into
  // one call.
  const change = (values: Partial<QuestionDraft>) => onChange({ ...draft, ...values })
  // Merges into content, so that changing one entry, such as the alt text, keeps the wording and
  // the picture.
  const say = (values: Record<string, Json>) => change({ content: { ...content, ...values } })
  // The same for solution, which holds the model answer and the rubric apart from the content.
  const known = (values: Record<string, Json>) => change({ solution: { ...solution, ...values } })
  return (
    <div className="flex min-w-0 flex-col gap-4">
      <Field label="Question">
        <Textarea
          rows={3}
          maxLength={20_000}
          value={textIn(content.text)}
          onChange={({ target }) => say({ text: target.value })}
        />
      </Field>
      <div className="grid grid-cols-[1fr_6rem] gap-3">
        <Field label="Type">
          <Select
            value={type}
            options={types}
            onValueChange={(next) => onChange(withType(draft, next))}
          />
        </Field>
        <Field label="Points">
          <NumericInput
            step="0.01"
            disabled={type === 'likert'}
            value={String(type === 'likert' ? 0 : points)}
            onChange={(value) => change({ points: Number(value) })}
          />
        </Field>
      </div>
      {type === 'image_based' && (
        <>
          <PictureInput path={textIn(content.image)} onChange={(image) => say({ image })} />
          <Field
            label="What the picture shows"
            optional
            help="Read to candidates who can’t see it. Say what they need, and not the answer."
          >
            <Input
              maxLength={1000}
              value={textIn(content.alt)}
              onValueChange={(alt) => say({ alt })}
            />
          </Field>
        </>
      )}
      <Answers draft={draft} onChange={change} />
      {type === 'likert' && (
        <div className="grid grid-cols-2 gap-3">
          <Field label="The lowest point means">
            <Input
              placeholder="Strongly disagree"
              value={textIn(content.low)}
              onValueChange={(low) => say({ low })}
            />
          </Field>
          <Field label="The highest point means">
            <Input
              placeholder="Strongly agree"
              value={textIn(content.high)}
              onValueChange={(high) => say({ high })}
            />
          </Field>
        </div>
      )}
      {type === 'code' && (
        <Field label="Starter code" optional help="Stands in the candidate’s field at first.">
          <Textarea
            rows={5}
            className="font-mono"
            value={textIn(content.starter_code)}
            onChange={({ target }) => say({ starter_code: target.value })}
          />
        </Field>
      )}
      {isWritten(type) && (
        <>
          <Field label="A good answer" optional help="For whoever grades. Candidates never see it.">
            <Textarea
              rows={3}
              className={type === 'code' ? 'font-mono' : undefined}
              value={textIn(solution.model)}
              onChange={({ target }) => known({ model: target.value })}
            />
          </Field>
          <RubricPicker value={solution.rubric} onChange={(rubric) => known({ rubric })} />
        </>
      )}
      <Field label="Explanation" optional help="Why it is right. For the team alone.">
        <Textarea
          rows={2}
          maxLength={10_000}
          value={explanation ?? ''}
          onChange={({ target }) => change({ explanation: target.value })}
        />
      </Field>
    </div>
  )
}

/**
 * Edits the options of a draft, whose meaning depends on the type: a tick marks a right choice,
 * the position is the answer in a ranking, and solution holds the column of a matrix row or the
 * tolerance of a number.
 */
function Answers({
  draft,
  onChange,
}: {
  draft: QuestionDraft
  /**
   * Takes just the changed fields, which QuestionEditor merges into the draft.
   */
  onChange: (values: Partial<QuestionDraft>) => void
}) {
  const { type, content, options = [] } = draft
  const columns = listIn(content.columns)
  // Replaces one option in a copied array, leaving the draft's own untouched. The place must
  // exist, as with() throws a RangeError outside the array.
  const put = (at: number, values: Partial<(typeof options)[number]>) =>
    onChange({ options: options.with(at, { ...options[at]!, ...values }) })
  // These types have no options to edit: a likert question gets its two end labels and a written
  // one its model answer, both in QuestionEditor.
  if (type === 'likert' || isWritten(type)) return null
  // A numeric question keeps everything in its first option: label is the right number and
  // solution how far off an answer may be. Both stay as typed text here, and storedDraft turns
  // them into one form on saving.
  if (type === 'numeric') {
    return (
      <div className="grid grid-cols-2 gap-3">
        <Field label="Right answer">
          <Input
            inputMode="decimal"
            value={options[0]?.label ?? ''}
            onValueChange={(label) =>
              onChange({ options: [{ ...options[0]!, label, is_correct: true }] })
            }
          />
        </Field>
        <Field label="May be off by" optional>
          <Input
            inputMode="decimal"
            placeholder="0"
            value={options[0]?.solution ?? ''}
            onValueChange={(solution) => put(0, { solution })}
          />
        </Field>
      </div>
    )
  }
  // Types without an entry fall back to the line about ticking. A picture question may have no
  // answers at all, and problemOf asks for two and a tick only once there are some.
  const headings: Record<string, string> = {
    matrix: 'Rows, each with its right column',
    ranking: 'In the right order. Candidates get them shuffled',
    image_based: 'Answers. Without any, people write theirs',
  }
  // True or false keeps its fixed labels, so it offers neither removing nor adding; for other
  // types the add button goes away at 50 answers. The columns field is uncontrolled on purpose:
  // typing "Yes," parses to one column, and writing that back would swallow the comma before the
  // next name could be typed.
  return (
    <fieldset className="flex flex-col gap-2">
      <legend className="mb-1.5 font-medium">
        {headings[type] ?? 'Answers. Tick what is right'}
      </legend>
      {type === 'matrix' && (
        <Input
          aria-label="Columns"
          placeholder="Columns, separated by commas"
          defaultValue={columns.join(', ')}
          onValueChange={(text) => {
            // Blank parts are dropped, so "Yes, , No," gives the two columns Yes and No.
            const next = text
              .split(',')
              .map((column) => column.trim())
              .filter(Boolean)
            // Rows point to their column by its place, written as text, so columns and rows must
            // change in one call. With Yes and No, a row at "1" means No; once a third column
            // comes between them, movedPlace finds No at "2". If the number of columns stays the
            // same it counts as renaming and the place is kept. A row whose column is gone gets
            // null and has to be chosen again.
            onChange({
              content: { ...content, columns: next },
              options: options.map((option) => ({
                ...option,
                solution: movedPlace(option.solution, columns, next),
              })),
            })
          }}
        />
      )}
      {options.map((option, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a new answer has no id yet, and its field is controlled.
        <div key={i} className="flex items-center gap-2">
          {hasChoices(type) && (
            <OutsideField>
              <Checkbox
                aria-label={`Answer ${i + 1} is right`}
                checked={option.is_correct}
                onCheckedChange={(is_correct) => put(i, { is_correct })}
              />
            </OutsideField>
          )}
          {type === 'ranking' && <span className="w-5 text-muted-foreground">{i + 1}.</span>}
          <Input
            aria-label={`Answer ${i + 1}`}
            value={option.label}
            maxLength={2000}
            disabled={type === 'true_false'}
            onValueChange={(label) => put(i, { label })}
          />
          {type === 'matrix' && (
            <Select
              aria-label={`Right column of row ${i + 1}`}
              className="w-40 shrink-0"
              placeholder="Right column"
              value={option.solution ?? ''}
              onValueChange={(solution) => put(i, { solution })}
              options={columns.map((label, place) => ({ value: String(place), label }))}
            />
          )}
          {type !== 'true_false' && (
            <IconButton
              label={`Remove answer ${i + 1}`}
              icon={X}
              onClick={() => onChange({ options: options.toSpliced(i, 1) })}
            />
          )}
        </div>
      ))}
      {type !== 'true_false' && options.length < 50 && (
        <Button
          variant="ghost"
          size="sm"
          className="self-start"
          onClick={() => onChange({ options: [...options, newOption()] })}
        >
          <Plus aria-hidden /> Answer
        </Button>
      )}
    </fieldset>
  )
}

interface DetailsProps {
  draft: QuestionDraft
  /**
   * The whole draft again, unlike the partial values that Answers hands up.
   */
  onChange: (draft: QuestionDraft) => void
}

/** How a question of the bank is found again. */
export function QuestionDetails({ draft, onChange }: DetailsProps) {
  // Intermediate and general are merely shown when nothing is set; the draft gets a value once
  // somebody picks or types one. Tags are uncontrolled like the matrix columns, so the text stays
  // as typed while the draft receives the parsed list. Such a field reads its default on mounting,
  // so showing another draft needs a remount, which the dialog's key brings about.
  return (
    <div className="grid grid-cols-3 gap-3">
      <Field label="Difficulty">
        <Select
          value={draft.difficulty ?? 'intermediate'}
          onValueChange={(difficulty) => onChange({ ...draft, difficulty })}
          options={optionsOf(difficultyLevels)}
        />
      </Field>
      <Field label="Category">
        <Input
          placeholder="general"
          maxLength={200}
          value={draft.category ?? ''}
          onValueChange={(category) => onChange({ ...draft, category })}
        />
      </Field>
      <Field label="Tags" help="Separated by commas">
        <Input
          defaultValue={writeTags(draft.tags ?? [])}
          onValueChange={(text) => onChange({ ...draft, tags: readTags(text) })}
        />
      </Field>
    </div>
  )
}
