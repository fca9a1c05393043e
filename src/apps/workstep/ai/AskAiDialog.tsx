/*
 * Asks a model for the next steps of a project and turns the ticked ones into tasks. `AskAiDialog`
 * picks the project, and `NextSteps` sends its titles and sections, shows the answer as checkboxes
 * and adds the chosen steps through `addTasks`. Nothing is written before the "Add" button is
 * pressed.
 */
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { nameKey } from '#lib/text.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import type { WorkstepProject } from '../records/projects.ts'
import { useWorkstepTasks } from '../records/useWorkstepTasks.ts'
import { type ParsedTask, useWorkstepAi } from './useWorkstepAi.ts'

/** What a project needs next, as a model sees it. Only what is ticked becomes a task. */
export default function AskAiDialog({ onClose }: { onClose: () => void }) {
  const { selectedProject, projects } = useWorkstepApp()
  // With no project selected, the first one stands in; only a workspace without projects gets the
  // hint to begin one.
  const project = selectedProject ?? projects[0]
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="Next steps"
      description={project && `For ${project.name}`}
      size="md"
    >
      {project ? (
        <NextSteps project={project} onClose={onClose} />
      ) : (
        <DialogBody>Begin a project first.</DialogBody>
      )}
    </Dialog>
  )
}

function NextSteps({ project, onClose }: { project: WorkstepProject; onClose: () => void }) {
  const { userId } = useWorkstepApp()
  const { tasks, sections, addTasks } = useWorkstepTasks(project.id, userId, true)
  const suggesting = useWorkstepAi('suggestNextSteps')
  // Holds the steps that were unticked, not those that are ticked, so a fresh answer starts out
  // fully chosen. Steps are told apart by object identity: a new answer brings new objects, and
  // old entries no longer match anything.
  const [left, setLeft] = useState<ReadonlySet<ParsedTask>>(new Set())
  // Finished tasks count too, so a step whose title the project already has is not offered again,
  // as far as `nameKey` makes the two titles equal.
  const titles = new Set(tasks.map(({ title }) => nameKey(title)))
  // Stays undefined until there is an answer, which keeps "not asked yet" apart from "nothing
  // new".
  const steps = suggesting.result?.filter(({ title }) => !titles.has(nameKey(title)))
  const wanted = steps?.filter((step) => !left.has(step)) ?? []
  const suggest = () => {
    const existingTasks = tasks.map(({ title, is_completed }) => ({ title, is_completed }))
    // Becomes one line per part, and a missing description leaves no blank line: "Garden" with
    // sections Plan and Done gives "Garden", then "Sections: Plan, Done".
    const context = [
      project.name,
      project.description,
      `Sections: ${sections.map(({ name }) => name).join(', ')}`,
    ]
    suggesting.run({ existingTasks, projectContext: context.filter(Boolean).join('\n') })
  }
  return (
    <>
      <DialogBody className="gap-2">
        <AiNotice error={suggesting.error} onRetry={suggesting.again} />
        {steps?.length === 0 && !suggesting.error && (
          <p className="text-muted-foreground">Nothing came to mind.</p>
        )}
        {steps ? (
          steps.map((step) => (
            <Checkbox
              key={step.title}
              label={step.title}
              description={step.estimated_hours && `${step.estimated_hours}h`}
              checked={!left.has(step)}
              onCheckedChange={(isOn) => {
                // A copy, because React would take the same, altered set for no change and not
                // draw again.
                const next = new Set(left)
                if (isOn) next.delete(step)
                else next.add(step)
                setLeft(next)
              }}
            />
          ))
        ) : (
          <p className="text-muted-foreground">
            A model reads the titles of the project’s tasks and suggests what comes next. You choose
            what becomes a task.
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <AiButton variant={steps ? 'outline' : 'default'} call={suggesting} onClick={suggest}>
          {steps ? 'Suggest others' : 'Suggest next steps'}
        </AiButton>
        {wanted.length > 0 && (
          <Button
            onClick={() => {
              // Only title and hours are taken over; a suggested description, priority or date is
              // not. The tasks go to the first section, or to none when the project has no
              // sections.
              addTasks(
                wanted.map(({ title, estimated_hours = null }) => ({
                  title,
                  estimated_hours,
                  section_id: sections[0]?.id ?? null,
                })),
              )
              toast.success(`Added ${counted(wanted.length, 'task')}`)
              onClose()
            }}
          >
            Add {counted(wanted.length, 'task')}
          </Button>
        )}
      </DialogFooter>
    </>
  )
}
