import { ListChecks, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { useWorkstepAi } from '../ai/useWorkstepAi.ts'
import { projectOptions } from '../parts/projectOptions.tsx'
import { useTeam } from '../parts/useTeam.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { priorityOptions } from '../records/configs.ts'
import { useWorkstepTasks } from '../records/useWorkstepTasks.ts'

interface NewTaskDialogProps {
  projectId?: string
  sectionId?: string | null
  day?: string
  onClose: () => void
}

const nobody = 'nobody'
const none = 'none'
let lastProject: string | undefined

/** A task from anywhere in the app. Enter adds it, and the next one can be typed at once. */
export default function NewTaskDialog({ projectId, sectionId, day, onClose }: NewTaskDialogProps) {
  const { projects, ask } = useWorkstepApp()
  const [chosen, setChosen] = useState(projectId ?? lastProject)
  const project = projects.find(({ id }) => id === chosen) ?? projects[0]
  const [stays, setStays] = useState<Stays>({ section: sectionId ?? undefined, assignee: nobody })
  const [count, setCount] = useState(0)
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

function TaskForm({ projectId, day, stays, onProject, onAdded, onClose }: TaskFormProps) {
  const { projects, userId, workspaceId, openTask } = useWorkstepApp()
  const { sections, createTask } = useWorkstepTasks(projectId, userId, true)
  const people = useTeam()
  const isAiReady = useAiReady()
  const { parseTask, loading, error } = useWorkstepAi(workspaceId)
  const [title, setTitle] = useState('')
  const [description, setDescription] = useState('')
  const [section, setSection] = useState(stays.section)
  const [priority, setPriority] = useState('none')
  const [assignee, setAssignee] = useState(stays.assignee)
  const [due, setDue] = useState<string | null>(day ?? null)
  const [hours, setHours] = useState<number>()
  const isHere = section === none || sections.some(({ id }) => id === section)
  const place = (isHere && section) || sections[0]?.id || none

  const add = () => {
    const name = title.trim()
    if (!name) return undefined
    return createTask({
      title: name,
      description: description.trim() || null,
      section_id: place === none ? null : place,
      priority,
      assignee_id: assignee === nobody ? null : assignee,
      due_date: due,
      estimated_hours: hours ?? null,
    })
  }
  const fill = async () => {
    const parsed = await parseTask(title, localToday())
    if (!parsed) return
    setTitle(parsed.title)
    if (parsed.description) setDescription(parsed.description)
    if (parsed.priority) setPriority(parsed.priority)
    if (parsed.due_date) setDue(parsed.due_date)
    setHours(parsed.estimated_hours)
  }
  return (
    <form
      className="contents"
      onSubmit={(event) => {
        event.preventDefault()
        const task = add()
        if (task) {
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
            isAiReady && (
              <Button
                size="sm"
                variant="ghost"
                busy={loading}
                disabled={!title.trim()}
                onClick={fill}
              >
                <Sparkles aria-hidden /> Fill in from text
              </Button>
            )
          }
        >
          <Input
            autoFocus
            value={title}
            maxLength={1000}
            placeholder="What is to be done? Enter for the next one"
            onChange={(event) => setTitle(event.target.value)}
          />
        </Field>
        {error && <AiNotice error={error} className="col-span-2" />}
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
          <DatePicker value={due} onValueChange={setDue} />
        </Field>
        <Field label="Priority">
          <Select value={priority} onValueChange={setPriority} options={priorityOptions} />
        </Field>
        <Field label="Description" optional className="col-span-2">
          <Textarea
            value={description}
            rows={2}
            onChange={(event) => setDescription(event.target.value)}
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
            onClose()
            if (task) openTask({ id: task.id, projectId })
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
