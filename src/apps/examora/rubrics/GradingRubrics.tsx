/*
 * Lists the rubrics of a workspace and lets people view, copy, write, edit and delete them. The
 * list joins the built-in templates with the workspace's own entries, and a click sends a template
 * to a read-only dialog and an own rubric to the editor. The two dialogs are driven by two
 * separate states, and "Make it your own" hands a copy from the first to the second. The editor
 * works on a local draft, and nothing is stored until its form is submitted with weights that add
 * up to 100.
 */
import { ChevronRight, Copy, Plus, Scale, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useExamora } from '../parts/useExamora.ts'
import {
  performanceLevels,
  type Rubric,
  type RubricType,
  rubricEntries,
  rubricTypes,
  useRubrics,
} from './rubrics.ts'

/**
 * Starting values for a new rubric. The empty id is what marks it as new: the editor then shows
 * "New rubric", offers no delete button and saves without an id. The single criterion already
 * carries the full 100, so the weights add up before anything is typed. The object is shared by
 * every new rubric, so it must not be mutated; the editor replaces objects and arrays instead of
 * changing them.
 */
const blank: Rubric = {
  id: '',
  name: '',
  description: '',
  type: 'open_ended',
  maxScore: 100,
  criteria: [{ id: 'c1', name: '', description: '', weight: 100 }],
}

/** Criteria by which people judge what others wrote, so that everybody is judged by the same. */
export default function GradingRubrics() {
  const { workspaceId } = useExamora()
  // Templates come first, followed by the workspace's own entries. The flag isTemplate decides
  // below which dialog a row opens.
  const rubrics = useRubrics(workspaceId)
  // The template open for reading; undefined keeps that dialog closed.
  const [shown, setShown] = useState<Rubric>()
  // The rubric handed to the editor: the blank one, an own one, or a fresh copy of a template.
  // Going back to undefined unmounts the editor, which throws its draft away.
  const [edited, setEdited] = useState<Rubric>()
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Choose one for a written or coding question. It stands beside each answer that is graded.
        </p>
        <CommandButton
          className="ml-auto"
          command={{
            id: 'rubric.add',
            label: 'New rubric',
            icon: Plus,
            // Passes the shared blank, whose empty id makes the editor save a new entry.
            run: () => setEdited(blank),
          }}
        />
      </Toolbar>
      <ul className="flex flex-col gap-2">
        {rubrics.map((rubric) => (
          <li key={rubric.id}>
            <Card interactive className="p-0">
              <button
                type="button"
                onClick={() => (rubric.isTemplate ? setShown(rubric) : setEdited(rubric))}
                className="flex w-full items-center gap-3 p-4 text-start"
              >
                <Scale aria-hidden className="size-5 shrink-0 text-muted-foreground" />
                <span className="min-w-0 flex-1">
                  <span className="flex items-center gap-2 font-medium">
                    <span className="truncate">{rubric.name}</span>
                    {rubric.isTemplate && <Badge tone="primary">Template</Badge>}
                  </span>
                  <span className="block truncate text-muted-foreground">{rubric.description}</span>
                  <span className="block text-muted-foreground text-xs">
                    {rubric.criteria.length} criteria · {rubricTypes[rubric.type]} ·{' '}
                    {rubric.maxScore} pts
                  </span>
                </span>
                <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
              </button>
            </Card>
          </li>
        ))}
      </ul>
      {shown && (
        <Dialog
          open
          onOpenChange={() => setShown(undefined)}
          title={shown.name}
          description={shown.description}
        >
          <DialogBody>
            <ul className="flex flex-col divide-y">
              {shown.criteria.map(({ id, name, description, weight }) => (
                <li key={id} className="flex justify-between gap-4 py-2.5">
                  <span>
                    <span className="font-medium">{name}</span>
                    <span className="block text-muted-foreground">{description}</span>
                  </span>
                  <span className="tabular-nums">{weight}%</span>
                </li>
              ))}
            </ul>
            <p className="mt-4 text-muted-foreground">
              Each is judged as{' '}
              {performanceLevels.map(({ label, value }) => `${label} (${value})`).join(', ')}.
            </p>
          </DialogBody>
          <DialogFooter>
            <DialogClose>Close</DialogClose>
            <Button
              onClick={() => {
                // Closes the reading dialog in the same update that opens the editor. Without this
                // the template would stay open together with the editor.
                setShown(undefined)
                // Clearing the id turns the copy into a new entry, so saving can't aim at the
                // template's own id. "Code Review" arrives in the editor as "Code Review (own)",
                // with all its criteria and weights. It is still a draft at this point: closing
                // the editor leaves nothing behind.
                setEdited({ ...shown, id: '', name: `${shown.name} (own)`, isTemplate: false })
              }}
            >
              <Copy aria-hidden /> Make it your own
            </Button>
          </DialogFooter>
        </Dialog>
      )}
      {edited && <RubricDialog rubric={edited} onClose={() => setEdited(undefined)} />}
    </>
  )
}

/**
 * Edits a draft of the given rubric and saves it as a whole. The id of the prop, not of the draft,
 * decides between a new entry and an existing one.
 */
function RubricDialog({ rubric, onClose }: { rubric: Rubric; onClose: () => void }) {
  const { workspaceId } = useExamora()
  // The prop is read when the dialog mounts and not again. That is enough because the parent
  // unmounts the dialog on close, so each opening starts from the rubric passed then.
  const [typed, setTyped] = useState(rubric)
  const { name, description, type, maxScore, criteria } = typed
  // Merges into the latest draft rather than the rendered one, so two changes to different fields
  // in a row both survive.
  const change = (values: Partial<Rubric>) => setTyped((held) => ({ ...held, ...values }))
  // Replaces one criterion by a changed copy and leaves the rest as they are. It starts from the
  // criteria of the current render, so two calls within one handler would keep just the second;
  // put all values for a criterion into one call. The index comes from the rendered list, and
  // with() throws for one outside it.
  const put = (at: number, values: object) =>
    change({ criteria: criteria.with(at, { ...criteria[at]!, ...values }) })
  // Sum of the weights in the draft, used twice: to check the form on submit, and to give an added
  // criterion what is left. With 60 and 25 the sum is 85 and the next criterion starts at 15; with
  // 110 it starts at 0 instead of -10.
  const whole = criteria.reduce((total, { weight }) => total + weight, 0)
  return (
    <FormDialog
      title={rubric.id ? 'Edit rubric' : 'New rubric'}
      submitLabel="Save"
      size="lg"
      onClose={onClose}
      aside={
        rubric.id && (
          <IconButton
            icon={Trash2}
            label="Delete rubric"
            onClick={async () => {
              // Questions hold the name and criteria themselves, not a reference to the rubric,
              // which is why deleting it leaves them intact.
              const isSure = await confirm({
                title: `Delete “${rubric.name}”?`,
                description: 'Questions that use it keep their copy.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              // Backing out leaves both the rubric and the open editor, with its draft, as they
              // were.
              if (!isSure) return
              // Waits for the removal before closing. If it rejects, the next line isn't reached
              // and the editor stays open.
              await rubricEntries.remove(rubric.id)
              onClose()
            }}
          />
        )
      }
      onSubmit={async () => {
        // Runs before anything is written, so a draft with wrong weights is never stored. Weights
        // of 50 and 30 stop here with "The weights come to 80%". An emptied weight field counts as
        // 0 in this sum.
        if (whole !== 100) throw new Error(`The weights come to ${whole}%. They have to be 100%.`)
        // Picks the fields to store by name. This keeps id and isTemplate out of the stored
        // values; a new field of a rubric has to be added here as well, or it is lost on saving.
        const values = { name, description, type, maxScore, criteria }
        // Turns the empty id of a new or copied rubric into undefined, so that save isn't given an
        // empty string as the id of an existing entry.
        await rubricEntries.save(workspaceId, rubric.id || undefined, values)
      }}
    >
      <Field label="Name">
        <Input required value={name} onValueChange={(value) => change({ name: value })} />
      </Field>
      <Field label="For">
        <Select
          value={type}
          onValueChange={(value: RubricType) => change({ type: value })}
          options={Object.entries(rubricTypes).map(([value, label]) => ({
            value: value as RubricType,
            label,
          }))}
        />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Textarea
          rows={2}
          value={description}
          onChange={({ target }) => change({ description: target.value })}
        />
      </Field>
      <fieldset className="col-span-2 flex flex-col gap-2">
        <legend className="mb-1.5 font-medium">Criteria, with their weights in percent</legend>
        {criteria.map((criterion, i) => (
          <div key={criterion.id} className="grid grid-cols-[1fr_1.5fr_5rem_auto] gap-2">
            <Input
              required
              aria-label={`Criterion ${i + 1}`}
              placeholder="Name"
              value={criterion.name}
              onValueChange={(value) => put(i, { name: value })}
            />
            <Input
              aria-label={`What criterion ${i + 1} means`}
              placeholder="What it means"
              value={criterion.description}
              onValueChange={(value) => put(i, { description: value })}
            />
            <Input
              type="number"
              min={0}
              max={100}
              aria-label={`Weight of criterion ${i + 1}`}
              value={criterion.weight}
              onValueChange={(value) => put(i, { weight: Number(value) || 0 })}
            />
            <IconButton
              icon={X}
              label={`Remove criterion ${i + 1}`}
              disabled={criteria.length === 1}
              onClick={() => change({ criteria: criteria.toSpliced(i, 1) })}
            />
          </div>
        ))}
        <Button
          variant="ghost"
          size="sm"
          className="self-start"
          onClick={() =>
            change({
              criteria: [
                ...criteria,
                {
                  id: crypto.randomUUID().slice(0, 8),
                  name: '',
                  description: '',
                  weight: Math.max(0, 100 - whole),
                },
              ],
            })
          }
        >
          <Plus aria-hidden /> Criterion
        </Button>
      </fieldset>
    </FormDialog>
  )
}
