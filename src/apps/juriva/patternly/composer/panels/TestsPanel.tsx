/*
 * Runs a template against stored sets of values and shows for each the outcome of its latest run.
 * The fixtures and their latest runs are two separate queries, joined by fixture id while
 * rendering. Running one, running all and capturing hand over the same bundle of fixture, typed
 * body, version and registry, so a capture and a later run start from the same kind of input.
 * Creating and editing share one dialog, which checks its fields before it saves.
 */
import { useQuery } from '@tanstack/react-query'
import { FlaskConical, Pencil, Play, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import {
  captureGolden,
  contextOf,
  fixtures,
  latestRuns,
  runFixture,
  type TemplateTestFixture,
} from '../../records/fixtures.ts'
import type { PanelProps } from '../ComposerPanel.tsx'

/**
 * Badge text and tone by the status of a run. A fixture whose status isn't listed gets a badge
 * without text or tone, so a new status needs an entry here.
 */
const outcomes: Record<string, { label: string; tone: Tone }> = {
  pass: { label: 'Passes', tone: 'success' },
  fail: { label: 'Differs', tone: 'destructive' },
  skipped: { label: 'Nothing to compare with', tone: 'neutral' },
  error: { label: 'Failed', tone: 'destructive' },
}

/** Sets of values that guard a template: what is written with them has to stay as it is. */
export function TestsPanel({ template, text, registry }: PanelProps) {
  const { query, rows } = fixtures.useList(template.id)
  // Undefined until loaded, and separate from the fixture list, which can therefore appear before
  // its badges do.
  const { data: runs } = useQuery(latestRuns(template.id))
  // Three states in one: undefined keeps the dialog closed, 'new' opens it blank, and a fixture
  // opens it filled in. 'new' is turned into undefined before it reaches the dialog.
  const [edited, setEdited] = useState<TemplateTestFixture | 'new'>()
  const [busy, run] = useBusy()
  // Gathers what a run or a capture needs. The body is the text as typed in the composer, while
  // the version number is the template's, so the two needn't describe the same words when there
  // are edits. It is called inside the handlers and uses the values of the render they belong to.
  const testedBy = (fixture: TemplateTestFixture) => ({
    fixture,
    body: text.typed,
    version: template.version,
    registry,
  })
  return (
    <>
      <div className="flex gap-2">
        <Button size="sm" variant="outline" onClick={() => setEdited('new')}>
          <Plus aria-hidden /> New test
        </Button>
        {rows.length > 0 && (
          <Button
            size="sm"
            busy={busy}
            onClick={() => run(() => Promise.all(rows.map((row) => runFixture(testedBy(row)))))}
          >
            <Play aria-hidden /> Run all
          </Button>
        )}
      </div>
      <QueryView
        query={query}
        failure="The tests could not be loaded."
        empty={
          <EmptyHint
            icon={FlaskConical}
            title="No tests yet"
            hint="Keep a set of values with the text that has to come out, and see at once when a change breaks it."
          />
        }
      >
        {(all) => (
          <ul className="flex flex-col gap-2">
            {all.map((fixture) => {
              // Missing while the runs load and for a fixture that has none; the badge and the
              // block with the difference are then left out. When a run has both a diff and an
              // error, the diff is the one shown.
              const last = runs?.get(fixture.id)
              return (
                <li key={fixture.id} className="rounded-lg border px-3 py-2">
                  <div className="flex items-center gap-2">
                    <p className="min-w-0 flex-1 truncate font-medium">{fixture.name}</p>
                    {last && (
                      <StatusBadge tone={outcomes[last.status]?.tone}>
                        {outcomes[last.status]?.label}
                      </StatusBadge>
                    )}
                    <CommandMenu
                      label={`Actions for ${fixture.name}`}
                      commands={[
                        {
                          id: `fixture.run.${fixture.id}`,
                          label: 'Run',
                          icon: Play,
                          run: () => runFixture(testedBy(fixture)),
                        },
                        {
                          id: `fixture.capture.${fixture.id}`,
                          label: 'Capture what comes out now',
                          icon: FlaskConical,
                          // Takes the same bundle as a run, so what is captured comes from the
                          // words in the composer at that moment.
                          run: () => captureGolden(testedBy(fixture)),
                        },
                        {
                          id: `fixture.edit.${fixture.id}`,
                          label: 'Edit',
                          icon: Pencil,
                          run: () => setEdited(fixture),
                        },
                        {
                          id: `fixture.delete.${fixture.id}`,
                          label: 'Delete',
                          icon: Trash2,
                          destructive: true,
                          run: () => fixtures.remove(fixture.id),
                        },
                      ]}
                    />
                  </div>
                  {fixture.description && (
                    <p className="text-muted-foreground text-xs">{fixture.description}</p>
                  )}
                  {(last?.diff || last?.error) && (
                    <pre className="mt-2 max-h-48 overflow-auto whitespace-pre-wrap rounded-md bg-muted p-2 text-xs">
                      {last.diff ?? last.error}
                    </pre>
                  )}
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
      {edited && (
        <TestFixtureDialog
          templateId={template.id}
          workspaceId={template.workspace_id ?? ''}
          initial={edited === 'new' ? undefined : edited}
          variableKeys={[...new Set(text.sections.flatMap(({ variables }) => variables))]}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

/**
 * Without an initial fixture the dialog creates one. The variable keys are those used in the
 * sections, each once: sections using [a, b] and [b, c] give a, b, c. They fill the first context
 * and the help line.
 */
interface TestFixtureDialogProps {
  templateId: string
  workspaceId: string
  initial?: TemplateTestFixture
  variableKeys: readonly string[]
  onClose: () => void
}

/**
 * Edits copies of the fixture's values and writes nothing until it is submitted. The copies are
 * taken on the first render only, which works because the parent mounts the dialog when it opens
 * and unmounts it when it closes.
 */
function TestFixtureDialog({
  templateId,
  workspaceId,
  initial,
  variableKeys,
  onClose,
}: TestFixtureDialogProps) {
  const [name, setName] = useState(initial?.name ?? '')
  const [description, setDescription] = useState(initial?.description ?? '')
  const [expected, setExpected] = useState(initial?.expected_text ?? '')
  // The initializer is a function, so the JSON is built once and not on each keystroke. A new
  // fixture starts with every key set to an empty string: keys a and b give an object with "a": ""
  // and "b": "", indented by two spaces, ready to be filled in.
  const [context, setContext] = useState(() =>
    JSON.stringify(
      initial?.context ?? Object.fromEntries(variableKeys.map((key) => [key, ''])),
      null,
      2,
    ),
  )
  // Returns an object of messages when a check fails, keyed by the names given to the form's
  // fields, and nothing when the fixture was saved. The context is checked before the name, so
  // with both wrong only the context message comes up.
  const submit = async () => {
    // Declared outside the try so that the block covers parsing alone. An error from saving
    // further down is then not reported as a problem with the JSON.
    let values: ReturnType<typeof contextOf>
    try {
      values = contextOf(context)
    } catch (error) {
      return { context: error instanceof Error ? error.message : 'Invalid JSON' }
    }
    // A name made only of spaces counts as missing, and the name is stored trimmed.
    if (!name.trim()) {
      toast.error('Name is required')
      return { name: 'Name is required' }
    }
    // The initial fixture tells an update from a creation. Blank descriptions and blank expected
    // texts become null. An expected text with any content is stored untrimmed, since spaces and
    // line breaks at its ends belong to what is compared: "Hello\n" stays "Hello\n", while "  "
    // becomes null.
    await fixtures.save(initial, {
      template_id: templateId,
      workspace_id: workspaceId,
      name: name.trim(),
      description: description.trim() || null,
      context: values,
      expected_text: expected.trim() ? expected : null,
    })
  }
  return (
    <FormDialog
      title={initial ? 'Edit fixture' : 'New test fixture'}
      submitLabel={initial ? 'Save changes' : 'Create fixture'}
      size="lg"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input value={name} placeholder="e.g. Standard NDA — US entity" onValueChange={setName} />
      </Field>
      <Field label="Description">
        <Input value={description} placeholder="Optional" onValueChange={setDescription} />
      </Field>
      <Field
        label="Context (JSON)"
        name="context"
        className="col-span-2"
        help={variableKeys.length > 0 && `Available keys: ${variableKeys.join(', ')}`}
      >
        <Textarea
          rows={8}
          className="font-mono text-xs"
          value={context}
          onChange={({ target }) => setContext(target.value)}
        />
      </Field>
      <Field label="Expected text (optional baseline)" className="col-span-2">
        <Textarea
          rows={6}
          className="font-mono text-xs"
          value={expected}
          placeholder="Leave blank and use 'Capture' after running."
          onChange={({ target }) => setExpected(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
