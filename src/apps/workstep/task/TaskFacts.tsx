/*
 * Shows the properties of a task as rows of label and control, each of which saves on its own as
 * soon as it is changed. Most controls go through change, which sends just the fields concerned to
 * updateTask; the section goes through moveTask and the labels through LabelPicker. The values are
 * read from the task, so a control shows what the task holds and not a draft. The estimate is the
 * exception: it is typed as text and sent on leaving the field. Without the right to edit, the
 * same rows appear with their controls disabled.
 */
import { Flag, Rocket, Sparkles, Square, UserRound } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { type AskedTask, useWorkstepAi } from '../ai/useWorkstepAi.ts'
import { useTeam } from '../parts/useTeam.ts'
import { useProject } from '../project/projectTasks.ts'
import { priorityOf, priorityOptions, statusOf, statusOptions } from '../records/configs.ts'
import { knownDescription } from '../records/descriptions.ts'
import { milestoneRecords, sprintRecords } from '../records/lists.ts'
import { LabelPicker } from './LabelPicker.tsx'
import { RecurrenceEditor } from './RecurrenceEditor.tsx'

/**
 * The label is a plain span tied to no control, so a control placed in a row needs an accessible
 * name of its own.
 */
const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="grid min-h-8 grid-cols-[6.5rem_1fr] items-center gap-2">
    <span className="text-muted-foreground text-xs">{label}</span>
    <div className="min-w-0">{children}</div>
  </div>
)

/**
 * Both stand for null inside the selects, whose options need a string. They are put in when the
 * value is read and turned back into null before it is saved, so neither reaches the task.
 */
const nobody = 'nobody'
const none = 'none'

/** A task's state, people, days and places, each changed where it is read. */
export function TaskFacts({ task }: { task: WorkstepTask }) {
  // Section, sprint and milestone are offered only for a task without a parent; a subtask doesn't
  // show those rows.
  const { id, parent_task_id } = task
  // A section is changed with moveTask, not with updateTask like the other fields. A section_id
  // that isn't among the sections is shown as "No section", though the task keeps it until
  // something else is chosen.
  const { projectId, canEdit, sections, updateTask, moveTask, personOf } = useProject()
  const people = useTeam()
  // The rows for sprints and milestones are left out while the project has none, so there is no
  // select with nothing to pick.
  const sprints = sprintRecords.useList(projectId).rows
  const milestones = milestoneRecords.useList(projectId).rows
  const isAiReady = useAiReady()
  // Takes only the fields that differ, so one control doesn't send along the values of the others.
  // It is also what RecurrenceEditor calls, with the flag and the rule in one change.
  const change = (fields: Partial<WorkstepTask>) => updateTask(id, fields)
  // The asked task is a snapshot from the moment of the request. The suggestion is dropped if
  // another task is shown by now, which matters because change writes to the shown one, or if the
  // priority is no longer what it was then. An empty answer changes nothing.
  const ranking = useWorkstepAi('suggestPriority', (priority, asked: WorkstepTask & AskedTask) => {
    // Whoever has chosen one meanwhile knows better.
    if (priority && task.id === asked.id && task.priority === asked.priority) change({ priority })
  })
  // Looked up apart from the team list, because a task may still belong to someone who is no
  // longer in it. That person is added as an extra option under this name, or under an empty one
  // if nobody is found, so that the current value has an option to match.
  const assignee = personOf(task.assignee_id)
  const disabled = !canEdit
  return (
    <section aria-label="Facts" className="flex flex-col gap-1">
      <Fact label="Status">
        <Select
          size="sm"
          aria-label="Status"
          disabled={disabled}
          value={task.status}
          onValueChange={(status) => change({ status })}
          options={statusOptions.map((option) => ({
            ...option,
            icon: (
              <span
                aria-hidden
                className="size-2 shrink-0 rounded-full"
                style={{ background: statusOf(option.value)?.ink }}
              />
            ),
          }))}
        />
      </Fact>
      <Fact label="Priority">
        <div className="flex gap-1">
          <Select
            size="sm"
            aria-label="Priority"
            disabled={disabled}
            className="min-w-0 flex-1"
            value={task.priority}
            onValueChange={(priority) => change({ priority })}
            options={priorityOptions.map((option) => ({
              ...option,
              icon: (
                <Flag aria-hidden className={cn('size-3.5', priorityOf(option.value)?.color)} />
              ),
            }))}
          />
          {canEdit && isAiReady && (
            <IconButton
              icon={ranking.isRunning ? Square : Sparkles}
              size="icon-sm"
              label={ranking.isRunning ? 'Stop' : 'Suggest a priority'}
              onClick={() =>
                ranking.isRunning
                  ? ranking.stop()
                  : ranking.run({ ...task, description: knownDescription(id) })
              }
            />
          )}
        </div>
        <AiNotice call={ranking} className="mt-1" />
      </Fact>
      <Fact label="Assignee">
        <Combobox
          aria-label="Assignee"
          disabled={disabled}
          placeholder="Nobody"
          value={task.assignee_id ?? nobody}
          onValueChange={(userId) => change({ assignee_id: userId === nobody ? null : userId })}
          options={[
            { value: nobody, text: 'Nobody', icon: <UserRound aria-hidden className="size-4" /> },
            ...people.map(({ userId, name, email, avatarUrl }) => ({
              value: userId,
              text: name,
              keywords: email,
              icon: <Avatar name={name} src={avatarUrl} className="size-5" />,
            })),
            // Somebody who has left since.
            ...(task.assignee_id && !people.some(({ userId }) => userId === task.assignee_id)
              ? [{ value: task.assignee_id, text: assignee?.name ?? '' }]
              : []),
          ]}
        />
      </Fact>
      <Fact label="Start and due">
        <div className="grid grid-cols-2 gap-1">
          <DatePicker
            aria-label="Start date"
            placeholder="Start"
            disabled={disabled}
            value={task.start_date}
            onDone={(start_date) => change({ start_date })}
          />
          <DatePicker
            aria-label="Due date"
            placeholder="Due"
            disabled={disabled}
            value={task.due_date}
            onDone={(due_date) => change({ due_date })}
          />
        </div>
      </Fact>
      <Fact label="Repeats">
        <RecurrenceEditor
          isRecurring={task.is_recurring}
          recurrenceRule={task.recurrence_rule}
          disabled={disabled}
          onUpdate={change}
        />
      </Fact>
      {!parent_task_id && (
        <>
          <Fact label="Section">
            <Select
              size="sm"
              aria-label="Section"
              disabled={disabled}
              value={sections.some((each) => each.id === task.section_id) ? task.section_id : none}
              onValueChange={(sectionId) => moveTask(id, sectionId === none ? null : sectionId)}
              options={[
                { value: none, label: 'No section' },
                ...sections.map((section) => ({ value: section.id, label: section.name })),
              ]}
            />
          </Fact>
          {sprints.length > 0 && (
            <Fact label="Sprint">
              <Select
                size="sm"
                aria-label="Sprint"
                disabled={disabled}
                value={task.sprint_id ?? none}
                onValueChange={(sprint) => change({ sprint_id: sprint === none ? null : sprint })}
                options={[
                  { value: none, label: 'No sprint' },
                  ...sprints.map(({ id: value, name }) => ({
                    value,
                    label: name,
                    icon: <Rocket aria-hidden className="size-3.5" />,
                  })),
                ]}
              />
            </Fact>
          )}
          {milestones.length > 0 && (
            <Fact label="Milestone">
              <Select
                size="sm"
                aria-label="Milestone"
                disabled={disabled}
                value={task.milestone_id ?? none}
                onValueChange={(milestone) =>
                  change({ milestone_id: milestone === none ? null : milestone })
                }
                options={[
                  { value: none, label: 'No milestone' },
                  ...milestones.map(({ id: value, name, color }) => ({
                    value,
                    label: name,
                    icon: (
                      <span
                        aria-hidden
                        className="size-2 shrink-0 rounded-full"
                        style={{ background: color }}
                      />
                    ),
                  })),
                ]}
              />
            </Fact>
          )}
        </>
      )}
      <Fact label="Estimate">
        <Estimate
          key={task.estimated_hours}
          hours={task.estimated_hours}
          disabled={disabled}
          onChange={(estimated_hours) => change({ estimated_hours })}
        />
      </Fact>
      <Fact label="Labels">
        <LabelPicker task={task} />
      </Fact>
    </section>
  )
}

interface EstimateProps {
  /**
   * Null means that there is no estimate, which is not the same as an estimate of 0.
   */
  hours: number | null
  disabled: boolean
  /**
   * Called on leaving the field, and only if the number has really changed.
   */
  onChange: (hours: number | null) => void
}

/**
 * Keeps what is typed as text, so half-written numbers don't reach the task. Enter takes the focus
 * out of the field, so that it saves in the same way as clicking elsewhere.
 */
function Estimate({ hours, disabled, onChange }: EstimateProps) {
  // The hours are read only once, on mounting. The caller uses them as the key, so when the
  // estimate changes, here or elsewhere, a new field is mounted with the new text.
  const [text, setText] = useState(hours === null ? '' : String(hours))
  return (
    <NumericInput
      aria-label="Estimate"
      value={text}
      onChange={setText}
      disabled={disabled}
      step="any"
      suffix="h"
      className="w-28"
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
      onLeave={() => {
        // The empty text has to be caught first, since Number('') is 0 and clearing the field
        // would save an estimate of 0 instead of none.
        const next = text === '' ? null : Number(text)
        // Numbers are compared, not texts: with 2 saved, typing '2.0' sends nothing. Text that
        // Number can't read, such as '1,5', gives NaN and isn't sent either.
        if (next !== hours && !Number.isNaN(next)) onChange(next)
      }}
    />
  )
}
