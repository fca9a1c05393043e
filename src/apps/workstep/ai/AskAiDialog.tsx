import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import type { WorkstepProject } from '../records/projects.ts'
import { useWorkstepTasks } from '../records/useWorkstepTasks.ts'
import { type ParsedTask, useWorkstepAi } from './useWorkstepAi.ts'

/** What a project needs next, as a model sees it. Only what is ticked becomes a task. */
export default function AskAiDialog({ onClose }: { onClose: () => void }) {
  const { selectedProject, projects } = useWorkstepApp()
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
  const { workspaceId, userId } = useWorkstepApp()
  const { tasks, sections, addTasks } = useWorkstepTasks(project.id, userId, true)
  const isReady = useAiReady()
  const { suggestNextSteps, loading, error } = useWorkstepAi(workspaceId)
  const [steps, setSteps] = useState<readonly ParsedTask[]>()
  const [left, setLeft] = useState<ReadonlySet<ParsedTask>>(new Set())
  const wanted = steps?.filter((step) => !left.has(step)) ?? []
  const suggest = async () => {
    const known = tasks.slice(-200).map(({ title, is_completed }) => ({ title, is_completed }))
    const context = [
      project.name,
      project.description,
      `Sections: ${sections.map(({ name }) => name).join(', ')}`,
    ]
    setSteps(await suggestNextSteps(known, context.filter(Boolean).join('\n')))
    setLeft(new Set())
  }
  return (
    <>
      <DialogBody className="gap-2">
        {(!isReady || error) && <AiNotice error={error} onRetry={suggest} />}
        {steps?.length === 0 && !error && (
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
        <Button
          variant={steps ? 'outline' : 'default'}
          busy={loading}
          disabled={!isReady}
          onClick={suggest}
        >
          <Sparkles aria-hidden /> {steps ? 'Suggest others' : 'Suggest next steps'}
        </Button>
        {wanted.length > 0 && (
          <Button
            onClick={() => {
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
