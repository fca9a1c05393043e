/*
 * Builds a new test or edits a stored one in four steps, then saves the test and its questions
 * together. TestBuilder waits for the data and mounts Building, which copies it into local state;
 * the steps edit that copy and report changes upwards, marking it unsaved. Building also keeps the
 * state as opened, beside the edited one. Saving compares the two, so that only what was changed
 * here is laid over what a colleague may have stored in the meantime. Questions are converted to a
 * form for showing when opened and back when saved.
 */
import { Check, Clock, Download, FileQuestion, Plus, Target, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useUnsavedChanges } from '#core/frame/UnsavedChangesGuard.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import {
  difficultyLevels,
  type QuestionType,
  questionTypes,
  testCategories,
} from '#lib/assessments/vocabulary.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { plural } from '#lib/text.ts'
import { CategoryChip, DifficultyChip } from '../parts/chips.tsx'
import { StepFrame } from '../parts/StepFrame.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { QuestionEditor } from '../questions/QuestionEditor.tsx'
import {
  changedDraft,
  newQuestion,
  problemOf,
  shownDraft,
  storedDraft,
  textIn,
} from '../questions/questionDraft.ts'
import {
  type QuestionDraft,
  saveTest,
  useExamoraTests,
  useTestQuestions,
} from '../records/tests.ts'
import { useExamoraSettings } from '../settings/useExamoraSettings.ts'
import { BankPicker } from './BankPicker.tsx'
import { type BuiltTest, builtFrom, newTest, problemWith, storedTest } from './testDraft.ts'

const steps = [
  { value: 'info', label: 'Test Info' },
  { value: 'questions', label: 'Questions' },
  { value: 'settings', label: 'Settings' },
  { value: 'review', label: 'Review' },
] as const
/**
 * Derived from the list, so a step missing there cannot be set or compared against without a type
 * error.
 */
type Step = (typeof steps)[number]['value']

/**
 * The key identifies a row in this window, for sorting and opening, and is taken off again before
 * saving.
 */
export type DraftRow = QuestionDraft & { key: string }

/** Numbers each new question of this window once. */
let made = 0
/**
 * A stored question keeps its id as key, a new one gets a number. The counter moves on for stored
 * ones too: after two of them the next new question is draft-3. Gaps do no harm, as the key has to
 * be unique, not consecutive.
 */
export const asRow = (draft: QuestionDraft): DraftRow => {
  made += 1
  return { ...draft, key: draft.id ?? `draft-${made}` }
}

/** A test of the workspace, or a new one: its address names it. */
export default function TestBuilder() {
  const { workspaceId } = useExamora()
  const { detail: id } = useFrame()
  const { tests, query } = useExamoraTests(workspaceId)
  const questions = useTestQuestions(id || undefined)
  const settings = useExamoraSettings()
  // A new test has no record to load, but its defaults come from the settings, so building waits
  // for those.
  if (!id) {
    return (
      <QueryView query={settings.query}>
        {(chosen) => <Building begin={newTest(chosen)} questions={[]} />}
      </QueryView>
    )
  }
  // Questions are held back until the tests have loaded too. Otherwise the lookup below could run
  // on a list still empty and report an existing test as gone.
  return (
    <QueryView query={query.data ? questions : { ...questions, data: undefined }}>
      {(rows) => {
        const test = tests.find((each) => each.id === id)
        // The key matters: Building copies its props into state only when mounted, so without it a
        // move to another test would go on showing the previous one.
        return test ? (
          <Building key={id} id={id} begin={builtFrom(test)} questions={rows as QuestionDraft[]} />
        ) : (
          <p className="text-muted-foreground">This test no longer exists.</p>
        )
      }}
    </QueryView>
  )
}

interface BuildingProps {
  id?: string
  begin: BuiltTest
  questions: readonly QuestionDraft[]
}

function Building({ id, begin, questions }: BuildingProps) {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { locale } = useNotation()
  const { setDirty: mark } = useUnsavedChanges()
  const setDirty = (isDirty: boolean) =>
    mark('test builder', isDirty, 'This test is not saved yet. Leaving will discard your changes.')
  const [step, setStep] = useState<Step>('info')
  // Frozen at mounting, while begin follows the prop and may change when the tests are read again.
  // Saving needs both: this one to tell what was edited here, begin for the latest values of the
  // rest.
  const [seen] = useState(begin)
  const [test, setTest] = useState(begin)
  // A colleague may add others while this is open.
  const [begun] = useState(() => questions.map((question) => shownDraft(question, locale)))
  // Starts from the same converted drafts as begun, so an untouched question matches its opening
  // state when saved.
  const [rows, setRows] = useState(() => begun.map(asRow))
  const [isSaving, setSaving] = useState(false)
  // Merges into the held state rather than the rendered one, so two changes in quick succession do
  // not undo each other.
  const change = (values: Partial<BuiltTest>) => {
    setTest((held) => ({ ...held, ...values }))
    setDirty(true)
  }

  const save = async () => {
    // Checked before anything is sent or marked as saving, so a refused test leaves the builder as
    // it is.
    const problem = problemWith(test, rows)
    if (problem) return void toast.error(problem)
    setSaving(true)
    try {
      // A colleague may have changed the rest meanwhile.
      const opened = begun.map((draft) => storedDraft(draft, locale))
      // Both sides of the comparison pass through storedDraft with the same locale, so a
      // difference comes from editing and not from the conversion for showing. The key is dropped
      // here because it means nothing outside this window.
      const drafts = rows.map(({ key: _, ...row }) =>
        changedDraft(storedDraft(row, locale), opened),
      )
      // Compares with the values at opening, so a field changed and then put back counts as
      // untouched. Say the test opened with title A and 30 minutes, the title became B here and a
      // colleague set 45 minutes: only the title is in this list, and with begin reread the saved
      // test has title B and 45 minutes. If both changed one field, the value typed here wins.
      const changed = Object.entries(test).filter(
        ([name, value]) => value !== seen[name as keyof BuiltTest],
      )
      // Measured against the questions at opening, not the current ones, so a question a colleague
      // added meanwhile is not taken for a removed one. Opened with q1, q2 and q3 and left with q1
      // and q3, this gives q2. Drafts without an id are skipped, as there is nothing stored to
      // remove.
      const removed = begun.flatMap((question) =>
        question.id && !rows.some((row) => row.id === question.id) ? [question.id] : [],
      )
      await saveTest(
        workspaceId,
        storedTest(id, { ...begin, ...Object.fromEntries(changed) }),
        drafts,
        removed,
      )
      // Has to come before leaving, or the guard would still hold the test as unsaved and warn
      // about discarding it.
      setDirty(false)
      void open('test-library')
    } catch {
      // The reason is shown already, and everything stays as it was typed.
    } finally {
      // Runs after success and failure alike, so that a failed save can be tried again.
      setSaving(false)
    }
  }
  return (
    <StepFrame
      steps={steps}
      step={step}
      onStepChange={setStep}
      saveLabel="Save test"
      isSaving={isSaving}
      onSave={save}
    >
      {step === 'info' && <Info test={test} onChange={change} />}
      {step === 'questions' && (
        <Questions
          rows={rows}
          onChange={(next) => {
            // Adding, editing, sorting and removing all arrive here as a whole new list, which
            // makes this the one place that marks questions as unsaved.
            setRows(next)
            setDirty(true)
          }}
        />
      )}
      {step === 'settings' && <Settings test={test} onChange={change} />}
      {step === 'review' && <Review test={test} rows={rows} />}
    </StepFrame>
  )
}

interface StepProps {
  test: BuiltTest
  /**
   * Takes just the fields that changed; Building merges them into the rest of the test.
   */
  onChange: (values: Partial<BuiltTest>) => void
}

const Info = ({ test, onChange }: StepProps) => (
  <Card className="grid grid-cols-2 gap-4">
    <Field label="Test Title *" className="col-span-2">
      <Input
        placeholder="e.g. JavaScript Fundamentals"
        maxLength={300}
        value={test.title}
        onValueChange={(title) => onChange({ title })}
      />
    </Field>
    <Field label="Description" className="col-span-2">
      <Textarea
        rows={3}
        maxLength={5000}
        placeholder="Describe what this test evaluates…"
        value={test.description}
        onChange={({ target }) => onChange({ description: target.value })}
      />
    </Field>
    <Field label="Category">
      <Select
        value={test.category}
        options={optionsOf(testCategories)}
        onValueChange={(category) => onChange({ category })}
      />
    </Field>
    <Field label="Difficulty">
      <Select
        value={test.difficulty}
        options={optionsOf(difficultyLevels)}
        onValueChange={(difficulty) => onChange({ difficulty })}
      />
    </Field>
    <Field label="Tags (comma-separated)" className="col-span-2">
      <Input
        placeholder="e.g. javascript, frontend, es6"
        value={test.tags}
        onValueChange={(tags) => onChange({ tags })}
      />
    </Field>
  </Card>
)

/**
 * Each entry holds the field of the test, the label of its switch and the shorter label for the
 * review. Being constant, the first part keeps its exact type, so it can index the test directly.
 */
const switches = [
  ['randomize', 'Randomize question order', 'Randomized'],
  ['show_results', 'Show results to candidates', 'Show Results'],
  ['anti_cheat', 'Enable anti-cheat detection', 'Anti-Cheat'],
] as const

/**
 * The two numbers treat zero differently. An emptied duration becomes 0 and is shown as an empty
 * field, ready for typing, because no test lasts 0 minutes. A passing score of 0 is a valid choice
 * and stays visible as 0.
 */
const Settings = ({ test, onChange }: StepProps) => (
  <Card className="flex flex-col gap-4">
    <div className="grid grid-cols-2 gap-4">
      <Field label="Duration (minutes)">
        <Input
          type="number"
          min={1}
          max={1440}
          value={test.duration_minutes || ''}
          onValueChange={(value) => onChange({ duration_minutes: Number(value) })}
        />
      </Field>
      <Field label="Passing Score (%)">
        <Input
          type="number"
          min={0}
          max={100}
          value={test.passing_score}
          onValueChange={(value) => onChange({ passing_score: Number(value) })}
        />
      </Field>
    </div>
    {switches.map(([key, label]) => (
      <Switch
        key={key}
        label={label}
        checked={test[key]}
        onCheckedChange={(isOn) => onChange({ [key]: isOn })}
      />
    ))}
  </Card>
)

interface QuestionsProps {
  rows: readonly DraftRow[]
  onChange: (rows: DraftRow[]) => void
}

/**
 * Owns only which row is open and whether the bank is shown; the rows belong to Building. An
 * edited draft comes back from the editor and gets its row's key again, so the row stays open and
 * in place while it is typed in.
 */
function Questions({ rows, onChange }: QuestionsProps) {
  // A key instead of a position, so the open question stays open when the rows are sorted. There
  // is one value, so opening a question closes the one before.
  const [open, setOpen] = useState<string>()
  const [isPicking, setPicking] = useState(false)
  const { locale } = useNotation()
  // Keys are given before the rows are passed up, since the new key is needed to open the row. A
  // single addition opens at once for editing, while several from the bank stay closed.
  const add = (drafts: readonly QuestionDraft[]) => {
    const added = drafts.map(asRow)
    onChange([...rows, ...added])
    if (added.length === 1) setOpen(added[0]!.key)
  }
  // Copied only when the rows change, so opening a question or the bank hands the list the same
  // array as before.
  const sorted = useMemo(() => [...rows], [rows])
  return (
    <div className="flex flex-col gap-3">
      <SortableList
        items={sorted}
        itemId={({ key }) => key}
        itemName={({ content }) => textIn(content.text) || 'Empty question'}
        onReorder={onChange}
        className="gap-2"
      >
        {(row, handle) => (
          <Card className="p-0">
            <div className="flex items-center gap-2 py-1 pr-2 pl-1">
              {handle}
              <button
                type="button"
                aria-expanded={open === row.key}
                onClick={() => setOpen(open === row.key ? undefined : row.key)}
                className="flex min-w-0 flex-1 items-center gap-2 py-1.5 text-start"
              >
                <span className="w-14 shrink-0 text-muted-foreground text-xs">
                  {questionTypes[row.type as QuestionType]?.label ?? row.type}
                </span>
                <span className="truncate">{textIn(row.content.text) || 'Empty question'}</span>
                {problemOf(row) && (
                  <span className="ml-auto shrink-0 text-warning text-xs">{problemOf(row)}</span>
                )}
              </button>
              <IconButton
                icon={Trash2}
                label="Remove question"
                onClick={() => onChange(rows.filter(({ key }) => key !== row.key))}
              />
            </div>
            {open === row.key && (
              <div className="border-t p-4">
                <QuestionEditor
                  draft={row}
                  onChange={(draft) =>
                    onChange(
                      rows.map((each) =>
                        each.key === row.key ? { ...draft, key: row.key } : each,
                      ),
                    )
                  }
                />
              </div>
            )}
          </Card>
        )}
      </SortableList>
      <div className="flex gap-2">
        <Button variant="outline" onClick={() => add([newQuestion()])}>
          <Plus aria-hidden /> New question
        </Button>
        <Button variant="outline" onClick={() => setPicking(true)}>
          <Download aria-hidden /> From the bank
        </Button>
      </div>
      {isPicking && (
        <BankPicker
          onPick={(picked) => add(picked.map((draft) => shownDraft(draft, locale)))}
          onClose={() => setPicking(false)}
        />
      )}
    </div>
  )
}

/**
 * Reads the edited state, not the stored one, so it shows what saving would send. It changes
 * nothing itself.
 */
function Review({ test, rows }: { test: BuiltTest; rows: readonly DraftRow[] }) {
  const { figure } = useNotation()
  // Keeps the switches that are on: with only randomize set, the single chip reads Randomized.
  const chips = switches.filter(([key]) => test[key])
  return (
    <>
      <Card className="flex flex-col gap-3">
        <h2 className="font-semibold text-lg">{test.title || 'Untitled Test'}</h2>
        {test.description && <p className="text-muted-foreground">{test.description}</p>}
        <div className="flex gap-1.5">
          <CategoryChip value={test.category} />
          <DifficultyChip value={test.difficulty} />
        </div>
      </Card>
      <FigureRow>
        <Figure label={<Fact icon={Clock} text="Duration" />} value={`${test.duration_minutes}m`} />
        <Figure label={<Fact icon={FileQuestion} text="Questions" />} value={rows.length} />
        <Figure label={<Fact icon={Target} text="Pass Score" />} value={`${test.passing_score}%`} />
      </FigureRow>
      <Card>
        <h3 className="mb-2 font-medium">Settings</h3>
        <div className="flex gap-1.5">
          {chips.map(([key, , label]) => (
            <span key={key} className="rounded-sm bg-accent px-1.5 py-0.5 text-xs">
              {label}
            </span>
          ))}
        </div>
      </Card>
      <Card>
        <h3 className="mb-2 font-medium">{plural(rows.length, 'Question')}</h3>
        <ol className="flex flex-col gap-1.5">
          {rows.map(({ key, content, points }) => {
            // The tick is coloured only if something besides blanks is left after trimming. Points
            // that are missing count as 1, whereas a 0 is kept and shown as 0.
            const text = textIn(content.text)
            return (
              <li key={key} className="flex items-center gap-2">
                <Check
                  aria-hidden
                  className={cn(
                    'size-4 shrink-0',
                    text.trim() ? 'text-success' : 'text-muted-foreground/40',
                  )}
                />
                <span className="min-w-0 flex-1 truncate">{text || 'Empty question'}</span>
                <span className="text-muted-foreground tabular-nums">{figure(points ?? 1)}pt</span>
              </li>
            )
          })}
        </ol>
      </Card>
    </>
  )
}

/**
 * The icon is hidden from screen readers because the text beside it already names the figure.
 */
const Fact = ({ icon: Icon, text }: { icon: typeof Clock; text: string }) => (
  <span className="flex items-center gap-1.5">
    <Icon aria-hidden className="size-3.5" />
    {text}
  </span>
)
