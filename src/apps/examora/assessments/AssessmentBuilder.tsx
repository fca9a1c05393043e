/*
 * Builds a new assessment or changes a stored one in five steps that share one form state. The
 * stored row and the usual settings are first turned into the texts that the fields need; the
 * steps hand back partial changes; saving checks the texts and turns them into columns again. A
 * new assessment is stored whole, a held one only with the columns that differ from what the form
 * began with. The form counts as unsaved from the first change until saving succeeds, and then the
 * assessment is opened.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { useUnsavedChanges } from '#core/frame/UnsavedChangesGuard.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { AssessmentSettings } from '#lib/assessments/assessmentSettings.ts'
import { readBoolean, readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { StepFrame } from '../parts/StepFrame.tsx'
import { useExamora } from '../parts/useExamora.ts'
import {
  type Assessment,
  type AssessmentPart,
  assessments,
  partsOf,
  useExamoraAssessments,
} from '../records/assessments.ts'
import { useExamoraTests } from '../records/tests.ts'
import { settingRows } from '../settings/settingRows.ts'
import { useExamoraSettings } from '../settings/useExamoraSettings.ts'

/**
 * The const assertion keeps the values as literals, from which the Step type is made. A step added
 * here also needs its line in what Building draws.
 */
const steps = [
  { value: 'info', label: 'Basic Info' },
  { value: 'tests', label: 'Select Tests' },
  { value: 'settings', label: 'Settings' },
  { value: 'branding', label: 'Branding' },
  { value: 'review', label: 'Review' },
] as const
type Step = (typeof steps)[number]['value']

/**
 * The form as it is typed. The numbers are kept as texts, so that an emptied field can be told
 * from 0, and the two moments are local times without a zone, as their fields write them.
 */
interface Built {
  title: string
  description: string
  tests: AssessmentPart[]
  timing: 'tests' | 'overall'
  timeLimit: string
  passingScore: string
  welcome: string
  completion: string
  antiCheat: Record<string, boolean>
  color: string
  companyName: string
  start: string
  end: string
}

/**
 * Settings of the kind none get no switch, and so they are not stored with an assessment either.
 */
const watched = settingRows['anti-cheat'].filter(({ kind }) => kind !== 'none')

/** A moment as its field writes it, on the clock of this place. */
const localText = (moment: string | null) => {
  if (!moment) return ''
  const date = new Date(moment)
  // toISOString always writes UTC, so the moment is first shifted by the local offset. That offset
  // is -120 minutes in a place two hours ahead, so 10:00 UTC becomes 12:00. The first 16
  // characters end with the minutes, which leaves out the seconds and the Z that the field doesn't
  // take.
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
}

/**
 * The way in, and the counterpart of storedAssessment: without a held row the texts are empty and
 * the numbers, switches and color come from the settings.
 */
function builtFrom(settings: AssessmentSettings, held: Assessment | undefined): Built {
  const branding = readObject(held?.branding)
  const noted = readObject(held?.anti_cheat_settings)
  // Whether there is one limit isn't stored by itself but follows from time_limit being set.
  // Without it the field still gets the default minutes, so switching to one limit doesn't begin
  // with an empty field. The pass mark uses ?? because a stored 0 is a real value that has to
  // stay.
  return {
    title: held?.title ?? '',
    description: held?.description ?? '',
    tests: held ? partsOf(held) : [],
    timing: held?.time_limit ? 'overall' : 'tests',
    timeLimit: String(held?.time_limit ?? settings.defaultTimeLimit),
    passingScore: String(held?.passing_score ?? settings.defaultPassingScore),
    welcome: held?.welcome_message ?? '',
    completion: held?.completion_message ?? '',
    antiCheat: Object.fromEntries(
      watched.map(({ name }) => [name, readBoolean(noted[name], settings[name] === true)]),
    ),
    color: readText(branding.color, settings.accentColor),
    companyName: readText(branding.companyName, ''),
    start: localText(held?.scheduled_start ?? null),
    end: localText(held?.scheduled_end ?? null),
  }
}

/** What is stored of an assessment. Spaces alone are no description. */
export function storedAssessment(built: Built) {
  // The way back from localText: a date and time without a zone is read on the local clock and
  // then written in UTC. An empty field becomes null, as an invalid date would make toISOString
  // throw.
  const moment = (text: string) => (text ? new Date(text).toISOString() : null)
  // The tests keep the order of the list, which is the order in which people take them. With the
  // timing left to the tests time_limit is null, whatever the hidden field still holds. A company
  // name of spaces alone is left out of the branding altogether, because spreading an empty text
  // adds nothing.
  return {
    title: built.title.trim(),
    description: built.description.trim() || null,
    tests: built.tests.map(({ test_id, weight }) => ({ test_id, weight })) as unknown as Json,
    time_limit: built.timing === 'overall' ? Number(built.timeLimit) : null,
    passing_score: Number(built.passingScore),
    welcome_message: built.welcome || null,
    completion_message: built.completion || null,
    anti_cheat_settings: built.antiCheat,
    branding: {
      color: built.color,
      ...(built.companyName.trim() && { companyName: built.companyName.trim() }),
    },
    scheduled_start: moment(built.start),
    scheduled_end: moment(built.end),
  }
}

/**
 * Both sides that changesTo compares are made by the same function, so their keys come in the same
 * order and comparing them as JSON works. It compares whole columns: one changed weight sends the
 * entire list of tests.
 */
type Stored = ReturnType<typeof storedAssessment>

/** What somebody changed of it, so that a colleague's work on the rest stays. */
export const changesTo = (before: Stored, after: Stored): Partial<Stored> =>
  Object.fromEntries(
    Object.entries(after).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name as keyof Stored]),
    ),
  )

/** Why something can't be stored as it stands: an emptied field is no pass mark of 0%. */
export function problemOf({
  timing,
  timeLimit,
  passingScore,
  start,
  end,
}: Built): string | undefined {
  // Number turns an empty text into 0, so blanks have to be refused before the range is checked. A
  // text that is no number becomes NaN, which fails both comparisons. Both ends of the range are
  // allowed.
  const isWithin = (text: string, from: number, to: number) =>
    text.trim() !== '' && Number(text) >= from && Number(text) <= to
  // The minutes matter only with one limit. Otherwise an emptied field that nobody sees would keep
  // the assessment from being saved.
  if (timing === 'overall' && !isWithin(timeLimit, 1, 1440))
    return 'Enter a time limit between 1 and 1,440 minutes'
  if (!isWithin(passingScore, 0, 100)) return 'Enter a pass mark between 0 and 100%'
  // Both texts have the same form from year to minute, so comparing them as texts compares the
  // moments. Equal moments are refused too, and one of the two alone is fine.
  return start && end && end <= start ? 'It has to close after it opens' : undefined
}

/** Puts an assessment together, or changes the one that its address names. */
export default function AssessmentBuilder() {
  const { workspaceId } = useExamora()
  const { detail: id } = useFrame()
  const { query } = useExamoraAssessments(workspaceId)
  const { query: settings } = useExamoraSettings()
  // Both queries have to be answered before the form appears, because it takes its beginning from
  // them only once.
  return (
    <QueryView query={settings}>
      {(usual) => (
        <QueryView query={query}>
          {(rows) => {
            // Without an id in the address nothing is found, and the form is one for a new
            // assessment.
            const held = rows.find((row) => row.id === id)
            // The form reads its beginning only when it is mounted. The key makes another address
            // mount it anew; without it the texts of the previous assessment would stay. Rows that
            // are merely fetched again keep the key, so they don't overwrite what is being typed.
            return <Building key={id} held={held} begin={builtFrom(usual, held)} />
          }}
        </QueryView>
      )}
    </QueryView>
  )
}

/**
 * Holds the state for all steps. Only the current step is mounted, so anything kept inside a step
 * would be lost on moving to the next one.
 */
function Building({ held, begin }: { held: Assessment | undefined; begin: Built }) {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { setDirty } = useUnsavedChanges()
  const [step, setStep] = useState<Step>('info')
  // What the form began with, kept even when newer rows arrive. If a colleague raises the pass
  // mark from 60 to 70 meanwhile and only the title is changed here, the 60 still equals this
  // beginning and isn't sent. Compared with the newer row it would look like a change and undo the
  // 70.
  const [seen] = useState(begin)
  const [built, setBuilt] = useState(begin)
  const [isSaving, setSaving] = useState(false)
  const mark = (isDirty: boolean) =>
    setDirty('assessment builder', isDirty, 'This assessment is not saved yet.')
  // Merges over the latest state, but only at the top level: whoever changes the tests or the
  // switches has to pass the whole new list or object. Typing a value and taking it back still
  // counts as unsaved.
  const change = (values: Partial<Built>) => {
    setBuilt((before) => ({ ...before, ...values }))
    mark(true)
  }
  // The checks run from the title to the tests to the numbers and moments, and stop at the first
  // problem. They come before the saving state is set, so a refused form stays as it is and can be
  // saved again at once.
  const save = async () => {
    if (!built.title.trim()) return void toast.error('Please enter a title')
    if (built.tests.length === 0) return void toast.error('Add at least one test')
    const problem = problemOf(built)
    if (problem) return void toast.error(problem)
    setSaving(true)
    try {
      const values = storedAssessment(built)
      // The beginning goes through the same conversion as the current form, so spaces that are
      // trimmed anyway don't count as a change.
      const changes = changesTo(storedAssessment(seen), values)
      let id = held?.id
      // The parentheses are needed, since a statement that begins with a brace would be read as a
      // block. The new id is kept for opening the assessment. With a held one and no changes
      // nothing is sent, but the assessment is opened all the same.
      if (!id) ({ id } = await assessments.add({ workspace_id: workspaceId, ...values }))
      else if (Object.keys(changes).length > 0) await assessments.update({ id, ...changes })
      // Comes before opening the assessment, because that leaves this form while it would still be
      // marked as unsaved. After a failure this line isn't reached and the mark stays.
      mark(false)
      void open(`assessments/${id}`)
    } catch {
      // The reason is shown already, and everything stays as it was typed.
    } finally {
      // Runs after success and failure alike, so a failed attempt can be repeated.
      setSaving(false)
    }
  }
  return (
    <StepFrame
      steps={steps}
      step={step}
      onStepChange={setStep}
      saveLabel={held ? 'Save' : 'Create'}
      isSaving={isSaving}
      onSave={save}
    >
      {step === 'info' && <Info built={built} onChange={change} />}
      {step === 'tests' && <Tests built={built} onChange={change} />}
      {step === 'settings' && <Settings built={built} onChange={change} />}
      {step === 'branding' && <Branding built={built} onChange={change} />}
      {step === 'review' && <Review built={built} />}
    </StepFrame>
  )
}

/**
 * Steps own no copy of the values: they draw what they are given and report only the fields that
 * changed.
 */
interface StepProps {
  built: Built
  onChange: (values: Partial<Built>) => void
}

/**
 * The title takes the focus only while it is empty, so coming back to this step with a title
 * doesn't move the focus there.
 */
const Info = ({ built, onChange }: StepProps) => (
  <Card className="flex flex-col gap-4">
    <Field label="Title">
      <Input
        autoFocus={!built.title}
        maxLength={300}
        placeholder="Full-Stack Developer"
        value={built.title}
        onValueChange={(title) => onChange({ title })}
      />
    </Field>
    <Field label="Description" optional help="Candidates read this, too.">
      <Textarea
        rows={3}
        maxLength={5000}
        value={built.description}
        onChange={({ target }) => onChange({ description: target.value })}
      />
    </Field>
  </Card>
)

function Tests({ built, onChange }: StepProps) {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { tests } = useExamoraTests(workspaceId)
  // A part holds just the id of its test, so the title is looked up. A part whose test isn't in
  // the list stays visible under a substitute name and can still be left out.
  const nameOf = (id: string) => tests.find((test) => test.id === id)?.title ?? 'Deleted test'
  // Tests already chosen aren't offered again. This keeps each test_id unique in the list, which
  // the sorting needs to tell its items apart.
  const others = tests.filter(({ id }) => !built.tests.some(({ test_id }) => test_id === id))
  // A row finds its own part by identity, and every change makes a new list instead of altering
  // the old one, which the form's beginning may still share. An emptied weight becomes 0. A new
  // test starts with 100, so one set to 200 beside it counts for two thirds of the two.
  return (
    <Card className="flex flex-col gap-4">
      <p className="text-muted-foreground">
        People take them in this order. A test with twice the weight of another one counts twice as
        much.
      </p>
      <SortableList
        items={built.tests}
        itemId={({ test_id }) => test_id}
        itemName={({ test_id }) => nameOf(test_id)}
        onReorder={(next) => onChange({ tests: next })}
        className="gap-1"
      >
        {(part, handle) => (
          <div className="flex items-center gap-2 rounded-md border bg-card p-1.5">
            {handle}
            <span className="min-w-0 flex-1 truncate">{nameOf(part.test_id)}</span>
            <Input
              type="number"
              min={0}
              max={1000}
              aria-label={`Weight of ${nameOf(part.test_id)}`}
              className="w-20"
              value={part.weight}
              onValueChange={(weight) =>
                onChange({
                  tests: built.tests.map((each) =>
                    each === part ? { ...part, weight: Number(weight) || 0 } : each,
                  ),
                })
              }
            />
            <IconButton
              icon={X}
              label={`Leave out ${nameOf(part.test_id)}`}
              onClick={() => onChange({ tests: built.tests.filter((each) => each !== part) })}
            />
          </div>
        )}
      </SortableList>
      <div className="flex gap-2">
        <Combobox
          className="flex-1"
          value={null}
          placeholder="Add a test"
          searchPlaceholder="Search tests"
          emptyText="No other tests"
          options={others.map(({ id, title, question_count, duration_minutes }) => ({
            value: id,
            text: title,
            detail: `${plural(question_count, 'question')}, ${duration_minutes} min`,
          }))}
          onValueChange={(test_id) =>
            onChange({ tests: [...built.tests, { test_id, weight: 100 }] })
          }
        />
        <Button variant="outline" onClick={() => open('templates')}>
          <Plus aria-hidden /> Ready-made test
        </Button>
      </div>
    </Card>
  )
}

/**
 * The limits on the fields are only hints for the browser; problemOf is what holds to them on
 * saving. Hiding the minutes doesn't clear them, so they are back when one limit is chosen again.
 * A switch copies the others along, because the object is replaced as a whole.
 */
const Settings = ({ built, onChange }: StepProps) => (
  <Card className="flex flex-col gap-4">
    <div className="grid gap-4 sm:grid-cols-2">
      <Field label="Time">
        <SegmentedControl
          label="Time"
          value={built.timing}
          onValueChange={(timing) => onChange({ timing })}
          options={[
            { value: 'tests', label: 'As the tests say' },
            { value: 'overall', label: 'One limit' },
          ]}
        />
      </Field>
      {built.timing === 'overall' && (
        <Field label="Minutes">
          <Input
            type="number"
            min={1}
            max={1440}
            value={built.timeLimit}
            onValueChange={(timeLimit) => onChange({ timeLimit })}
          />
        </Field>
      )}
      <Field label="Pass mark (%)">
        <Input
          type="number"
          min={0}
          max={100}
          value={built.passingScore}
          onValueChange={(passingScore) => onChange({ passingScore })}
        />
      </Field>
    </div>
    <div className="grid gap-4 sm:grid-cols-2">
      <Field label="Opens" optional>
        <Input
          type="datetime-local"
          value={built.start}
          onValueChange={(start) => onChange({ start })}
        />
      </Field>
      <Field label="Closes" optional help="Whoever has begun may finish.">
        <Input
          type="datetime-local"
          min={built.start || undefined}
          value={built.end}
          onValueChange={(end) => onChange({ end })}
        />
      </Field>
    </div>
    <fieldset className="flex flex-col gap-3">
      <legend className="mb-2 font-medium">What is noted. None of it ends a test</legend>
      {watched.map(({ name, label, description }) => (
        <Switch
          key={name}
          label={label}
          description={description}
          checked={built.antiCheat[name]}
          onCheckedChange={(isOn) => onChange({ antiCheat: { ...built.antiCheat, [name]: isOn } })}
        />
      ))}
    </fieldset>
  </Card>
)

function Branding({ built, onChange }: StepProps) {
  // The name of the workspace is only shown as a placeholder. It isn't stored when the field is
  // left empty.
  const { workspaceName } = useExamora()
  return (
    <Card className="flex flex-col gap-4">
      <div className="grid grid-cols-[1fr_auto] gap-4">
        <Field label="Company" optional>
          <Input
            placeholder={workspaceName}
            maxLength={200}
            value={built.companyName}
            onValueChange={(companyName) => onChange({ companyName })}
          />
        </Field>
        <Field label="Color">
          <ColorButton
            label="Color"
            value={built.color}
            onChange={(color) => onChange({ color })}
          />
        </Field>
      </div>
      <Field label="Welcome" optional help="Before people begin.">
        <Textarea
          rows={3}
          maxLength={10_000}
          value={built.welcome}
          onChange={({ target }) => onChange({ welcome: target.value })}
        />
      </Field>
      <Field label="At the end" optional>
        <Textarea
          rows={3}
          maxLength={10_000}
          value={built.completion}
          onChange={({ target }) => onChange({ completion: target.value })}
        />
      </Field>
    </Card>
  )
}

function Review({ built }: { built: Built }) {
  const { tests } = useExamoraTests(useExamora().workspaceId)
  // Tests that aren't found are dropped, as an empty array adds nothing in flatMap. The figures
  // below therefore count only the tests that are in the list.
  const chosen = built.tests.flatMap(
    ({ test_id }) => tests.find((test) => test.id === test_id) ?? [],
  )
  // Two tests of 30 and 45 minutes make 75, but with one limit of 60 the 60 is shown, whatever the
  // tests say.
  const minutes =
    built.timing === 'overall'
      ? Number(built.timeLimit)
      : chosen.reduce((total, test) => total + test.duration_minutes, 0)
  const questions = chosen.reduce((total, test) => total + test.question_count, 0)
  return (
    <>
      <Card>
        <h2 className="font-semibold text-lg">{built.title || 'Untitled'}</h2>
        <p className="text-muted-foreground">{built.description}</p>
      </Card>
      <FigureRow>
        <Figure label="Tests" value={chosen.length} />
        <Figure label="Questions" value={questions} />
        <Figure label="Minutes" value={minutes} />
        <Figure label="Pass mark" value={`${built.passingScore}%`} />
      </FigureRow>
    </>
  )
}
