/*
 * Offers a form for a new task, or a way to create a project when there is none. The outer
 * component holds what outlives a single task: the project, the section and assignee to carry
 * over, and a counter used as the form's key. TaskForm holds what is typed, can have it filled in
 * from the title by the AI, and creates the task. After a plain add it reports back through
 * onAdded, which raises the counter and so mounts an empty form for the next task.
 */
import { ListChecks } from 'lucide-react'
import { useRef, useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useFilledIn } from '#core/ai/useFilledIn.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { goToUnreadField } from '#core/ui/unreadField.ts'
import { localToday } from '#lib/day.ts'
import { typedNumber } from '#lib/number.ts'
import { useWorkstepAi } from '../ai/useWorkstepAi.ts'
import { projectOptions } from '../parts/projectOptions.tsx'
import { useTeam } from '../parts/useTeam.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { priorityOptions } from '../records/configs.ts'
import { useWorkstepTasks } from '../records/useWorkstepTasks.ts'

interface NewTaskDialogProps {
  /**
   * Goes before the project chosen last; without either, the first project is taken.
   */
  projectId?: string
  /**
   * Null and undefined are treated alike here: both leave the choice to the form, which takes the
   * project's first section if it has one.
   */
  sectionId?: string | null
  /**
   * The due date to begin with, given again to each new form while the dialog is open.
   */
  day?: string
  onClose: () => void
}

/**
 * The selects work with strings, so these two stand for "no one" and "no section" until add turns
 * them into null. As a priority, 'none' is a value of its own and is sent as it is.
 */
const nobody = 'nobody'
const none = 'none'
/**
 * Lives in the module, not in the component, so it survives closing the dialog and is lost on a
 * page reload. Only a choice made in the form sets it; a projectId handed in does not.
 */
let lastProject: string | undefined

/** A task from anywhere in the app. Enter adds it, and the next one can be typed at once. */
export default function NewTaskDialog({ projectId, sectionId, day, onClose }: NewTaskDialogProps) {
  const { projects, ask } = useWorkstepApp()
  const [chosen, setChosen] = useState(projectId ?? lastProject)
  // A chosen project that is no longer in the list gives way to the first one. With no projects at
  // all this is undefined, and the empty state is shown.
  const project = projects.find(({ id }) => id === chosen) ?? projects[0]
  const [stays, setStays] = useState<Stays>({ section: sectionId ?? undefined, assignee: nobody })
  const [count, setCount] = useState(0)
  // The form's key doesn't depend on the project, so changing it here keeps the title and the
  // other fields typed so far.
  const choose = (id: string) => {
    lastProject = id
    setChosen(id)
  }
  return (
    <Dialog open onOpenChange={onClose} title="New task" size="md">
      {project ? (
        <TaskForm
          // Each task begins anew, but for where it stands and who does it.
          key={count}
          projectId={project.id}
          day={day}
          stays={stays}
          onProject={choose}
          onAdded={(next) => {
            // Both updates land in the same render, so the form mounted under the new key already
            // starts from the new section and assignee. It reads them only when mounting.
            setStays(next)
            setCount(count + 1)
          }}
          onClose={onClose}
        />
      ) : (
        <EmptyState
          icon={ListChecks}
          title="No project yet"
          description="Tasks belong to a project."
          actionLabel="New project"
          onAction={() => ask({ kind: 'project' })}
        />
      )}
    </Dialog>
  )
}

/**
 * What one task hands on to the next. An undefined section means that none has been chosen yet,
 * while 'none' is the choice to have no section.
 */
interface Stays {
  section: string | undefined
  assignee: string
}

interface TaskFormProps {
  projectId: string
  day?: string
  stays: Stays
  onProject: (id: string) => void
  onAdded: (stays: Stays) => void
  onClose: () => void
}

/**
 * Holds one task while it is being typed. The project comes from outside, since it must outlive
 * the form, and changing it is passed up through onProject.
 */
function TaskForm({ projectId, day, stays, onProject, onAdded, onClose }: TaskFormProps) {
  const { projects, userId, openTask } = useWorkstepApp()
  const { sections, createTask } = useWorkstepTasks(projectId, userId, true)
  const people = useTeam()
  // These are the fields the AI may fill in, kept in one object so that useFilledIn can work on
  // them together. The section and assignee are kept apart below. The hours stay text until the
  // task is created.
  const [fields, setFields] = useState({
    title: '',
    description: '',
    priority: none,
    due: day ?? null,
    hours: '',
  })
  const { title, description, priority, due, hours } = fields
  // Merges into the newest state, not the one of this render, so changes that follow each other
  // closely don't undo one another.
  const set = (changes: Partial<typeof fields>) => setFields((now) => ({ ...now, ...changes }))
  const filledIn = useFilledIn(fields, set)
  const reading = useWorkstepAi('parseTask', (found, { text }: { text: string; today: string }) => {
    if (!found) return
    // The hours become text to suit their field: 1.5 turns into '1.5', and a missing estimate
    // stays undefined.
    const read = {
      title: found.title,
      description: found.description,
      priority: found.priority,
      due: found.due_date,
      hours: found.estimated_hours?.toString(),
    }
    // The title that was sent goes along as the given one, because the field may have been edited
    // while the answer was on its way.
    filledIn.fill(read, { given: { title: text } })
    toast.success('Filled in from your text', {
      action: { label: 'Undo', onClick: filledIn.takeBack },
    })
  })
  const [section, setSection] = useState(stays.section)
  const [assignee, setAssignee] = useState(stays.assignee)
  // After a change of project the section may belong to the previous one, and then it doesn't
  // count.
  const isHere = section === none || sections.some(({ id }) => id === section)
  // With sections a and b, an undefined section or one from another project gives a, b gives b,
  // and 'none' stays 'none'. Without sections it is 'none'. The state itself is left alone, so
  // going back to the former project brings its section back.
  const place = (isHere && section) || sections[0]?.id || none

  const form = useRef<HTMLFormElement>(null)
  // Shared by the submit and by "Add and open". It returns the new task at once, or undefined if
  // nothing was created, and the callers must check which.
  const add = () => {
    const name = title.trim()
    // The submit handler can be reached without the disabled buttons having a say, so the blank
    // title is checked here too. A field found by goToUnreadField also stops the add, before its
    // text could be taken for a number.
    if (!name || goToUnreadField(form.current)) return undefined
    return createTask({
      title: name,
      description: description.trim() || null,
      section_id: place === none ? null : place,
      priority,
      assignee_id: assignee === nobody ? null : assignee,
      due_date: due,
      estimated_hours: typedNumber(hours),
    })
  }
  return (
    <form
      ref={form}
      className="contents"
      onSubmit={(event) => {
        // Without this the browser would send the form itself and reload the page.
        event.preventDefault()
        const task = add()
        if (task) {
          // Passes on the section that was shown, not the raw state, so a default that was never
          // touched counts as chosen for the next task.
          onAdded({ section: place, assignee })
          toast.success(`Added "${task.title}"`, {
            action: { label: 'Open', onClick: () => openTask({ id: task.id, projectId }) },
          })
        }
      }}
    >
      <DialogBody className="grid grid-cols-2 gap-4" data-dirty={title.trim() ? '' : undefined}>
        <Field
          label="Task"
          className="col-span-2"
          aside={
            <AiButton
              size="sm"
              variant="ghost"
              call={reading}
              disabled={!title.trim()}
              onClick={() => reading.run({ text: title, today: localToday() })}
            >
              Fill in from text
            </AiButton>
          }
        >
          <Input
            autoFocus
            value={title}
            maxLength={1000}
            placeholder="What is to be done? Enter for the next one"
            onChange={(event) => set({ title: event.target.value })}
          />
        </Field>
        <AiNotice call={reading} className="col-span-2" />
        <Field label="Project">
          <Select value={projectId} onValueChange={onProject} options={projectOptions(projects)} />
        </Field>
        <Field label="Section">
          <Select
            value={place}
            onValueChange={setSection}
            options={[
              ...sections.map(({ id, name }) => ({ value: id, label: name })),
              { value: none, label: 'No section' },
            ]}
          />
        </Field>
        <Field label="Assignee">
          <Select
            value={assignee}
            onValueChange={setAssignee}
            options={[
              { value: nobody, label: 'Nobody' },
              ...people.map(({ userId: id, name }) => ({ value: id, label: name })),
            ]}
          />
        </Field>
        <Field label="Due date">
          <DatePicker value={due} onValueChange={(next) => set({ due: next })} />
        </Field>
        <Field label="Priority">
          <Select
            value={priority}
            onValueChange={(next) => set({ priority: next })}
            options={priorityOptions}
          />
        </Field>
        <Field label="Estimate" optional>
          <NumericInput
            value={hours}
            onChange={(next) => set({ hours: next })}
            step="any"
            suffix="h"
          />
        </Field>
        <Field label="Description" optional className="col-span-2">
          <Textarea
            value={description}
            rows={2}
            onChange={(event) => set({ description: event.target.value })}
          />
        </Field>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        <Button
          variant="outline"
          disabled={!title.trim()}
          onClick={() => {
            const task = add()
            if (!task) return
            // Reached only when a task was created; otherwise the dialog stays with its fields.
            // onAdded isn't called on this path, since no further form is wanted.
            onClose()
            openTask({ id: task.id, projectId })
          }}
        >
          Add and open
        </Button>
        <Button type="submit" disabled={!title.trim()}>
          Add task
        </Button>
      </DialogFooter>
    </form>
  )
}
