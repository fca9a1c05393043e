/*
 * Keeps plans for filling a position, each a title and an ordered list of steps, and edits them in
 * place on cards. There is no save button for a plan: each change to the title, a note, the order
 * or the number of steps writes the whole plan through `plans.save`. The cards hold no copy of the
 * steps, so what they show is what the list query last gave them. Nothing here carries out a step;
 * the kinds supply just a label, a colour, an icon and a hint.
 */
import {
  ArrowDown,
  Bell,
  ClipboardCheck,
  GitBranch,
  Hourglass,
  Plus,
  Scale,
  Trash2,
  UserCheck,
  Workflow,
  X,
} from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { HueChip } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { entryList } from '../records/entries.ts'

/**
 * The kinds of steps, in the order of the buttons that add them. Stored steps refer to the keys,
 * so renaming or removing one leaves older plans with a kind that has no entry, and reading its
 * label would throw. `satisfies` checks the entries but keeps the exact keys for StepKind.
 */
const stepKinds = {
  assessment: {
    label: 'Assessment',
    color: '#f59e0b',
    icon: ClipboardCheck,
    description: 'Candidate takes a test or assessment',
  },
  review: {
    label: 'Review',
    color: '#3b82f6',
    icon: UserCheck,
    description: 'Human review of results or portfolio',
  },
  decision: {
    label: 'Decision Gate',
    color: '#a855f7',
    icon: Scale,
    description: 'Auto or manual pass/fail decision',
  },
  notification: {
    label: 'Notification',
    color: '#10b981',
    icon: Bell,
    description: 'Send email, SMS, or in-app message',
  },
  wait: {
    label: 'Wait / Delay',
    color: '#f97316',
    icon: Hourglass,
    description: 'Pause pipeline for a set duration',
  },
  condition: {
    label: 'Condition',
    color: '#06b6d4',
    icon: GitBranch,
    description: 'Branch based on score or metadata',
  },
} satisfies Record<string, { label: string; color: string; icon: Icon; description: string }>
/**
 * Derived from the table, so a new entry there is a valid kind at once and gets its button, chip
 * and hint without further code.
 */
type StepKind = keyof typeof stepKinds

/**
 * A step lives inside its plan and is not saved by itself. Its id serves the sortable list, while
 * `note` is free text and may be empty.
 */
interface Step {
  id: string
  kind: StepKind
  note: string
}

/**
 * The order of `steps` is the order in which people follow them.
 */
interface Plan {
  id: string
  title: string
  steps: Step[]
}

/**
 * Plans are stored as entries of the kind "workflow"; changing that word would ask for other
 * entries than those saved so far.
 */
const plans = entryList<Plan>('workflow')
/**
 * Gives each step an id of its own, so a plan may hold two reviews and the list can still tell
 * them apart. Reordering and editing a note keep the id.
 */
const stepOf = (kind: StepKind, note = ''): Step => ({ id: crypto.randomUUID(), kind, note })

/** How a position is to be filled, agreed on before the first candidate. */
export default function WorkflowBuilder() {
  const { workspaceId } = useExamora()
  const { query } = plans.useList(workspaceId)
  // Passes undefined where PlanCard passes a plan's id, as there is no plan to overwrite yet. The
  // steps are made inside the function, so two new plans do not share step ids.
  const add = () =>
    plans.save(workspaceId, undefined, {
      title: 'New position',
      steps: [
        stepOf('assessment', 'Skills test'),
        stepOf('review', 'Two of the team look at the results'),
        stepOf('decision', 'Who is invited to a talk?'),
        stepOf('notification', 'Write to everybody'),
      ],
    })
  return (
    <>
      <Notice
        actions={
          <Button size="sm" onClick={add}>
            <Plus aria-hidden /> New plan
          </Button>
        }
      >
        These are plans for people to follow: no step happens by itself. What shall happen by itself
        stands under Automations.
      </Notice>
      <QueryView
        query={query}
        failure="The plans could not be loaded."
        empty={
          <EmptyState
            isSecondOffer
            icon={Workflow}
            title="No plans yet"
            description="Agree on the way from application to offer, so that everybody goes the same one."
            actionLabel="New plan"
            onAction={add}
          />
        }
      >
        {(rows) => (
          <div className="@container">
            <div className="grid @3xl:grid-cols-2 items-start gap-4">
              {rows.map((plan) => (
                <PlanCard key={plan.id} plan={plan} />
              ))}
            </div>
          </div>
        )}
      </QueryView>
    </>
  )
}

/**
 * One plan, with everything on it editable. All changes go through `save`, except deleting, which
 * asks first.
 */
function PlanCard({ plan }: { plan: Plan }) {
  const { workspaceId } = useExamora()
  const { id, title, steps } = plan
  // Callers name just what changed, and the rest is filled in from the plan as last drawn. `save({
  // title: 'Baker' })` therefore sends the present steps along. The spread has to come last, or
  // the old values would win over the new ones.
  const save = (values: Partial<Omit<Plan, 'id'>>) =>
    void plans.save(workspaceId, id, { title, steps, ...values })
  // Blanks around the name are cut off, and a name of nothing but blanks is not saved: "  Baker "
  // is stored as "Baker", while "   " stops at the empty text.
  const heading = useDraft(title, (text) => text.trim() && save({ title: text.trim() }))
  // Steps are found by object identity, not by id: changing a note replaces the one object that is
  // `step`, and removing filters it out. This holds because the list is given the very array that
  // the handlers search. Copying the steps on the way in would make both do nothing, and would put
  // an arrow above the first step too.
  return (
    <Card className="flex flex-col gap-3">
      <header className="flex items-center gap-2">
        <Input aria-label="Name of the plan" className="font-medium" {...heading} />
        <IconButton
          icon={Trash2}
          label={`Delete ${title}`}
          onClick={async () => {
            // Waits for the answer, since the steps are part of the plan and are lost with it.
            const isSure = await confirm({
              title: `Delete “${title}”?`,
              description: 'Its steps go with it.',
              confirmLabel: 'Delete',
              destructive: true,
            })
            if (isSure) await plans.remove(id)
          }}
        />
      </header>
      <SortableList
        items={steps}
        itemId={(step) => step.id}
        itemName={({ kind }) => stepKinds[kind].label}
        onReorder={(next) => save({ steps: next })}
      >
        {(step, handle) => (
          <>
            {step !== steps[0] && (
              <ArrowDown aria-hidden className="mx-auto my-1 size-4 text-muted-foreground" />
            )}
            <div className="flex items-center gap-2 rounded-md border p-1.5">
              {handle}
              <HueChip color={stepKinds[step.kind].color}>{stepKinds[step.kind].label}</HueChip>
              <StepNote
                step={step}
                onSave={(note) =>
                  save({ steps: steps.map((each) => (each === step ? { ...step, note } : each)) })
                }
              />
              <IconButton
                size="icon-sm"
                icon={X}
                label="Remove step"
                onClick={() => save({ steps: steps.filter((each) => each !== step) })}
              />
            </div>
          </>
        )}
      </SortableList>
      <div className="flex flex-wrap gap-1">
        {(Object.keys(stepKinds) as StepKind[]).map((kind) => (
          <Button
            key={kind}
            size="sm"
            variant="ghost"
            title={stepKinds[kind].description}
            onClick={() => save({ steps: [...steps, stepOf(kind)] })}
          >
            <Plus aria-hidden /> {stepKinds[kind].label}
          </Button>
        ))}
      </div>
    </Card>
  )
}

/**
 * The note of one step. It is a component because useDraft is a hook and cannot be called inside
 * the function that draws each list item.
 */
function StepNote({ step, onSave }: { step: Step; onSave: (note: string) => void }) {
  // Hands the text over as typed, unlike the plan's name: a note may be emptied, and the hint of
  // its kind then shows in its place.
  const draft = useDraft(step.note, onSave)
  return (
    <Input
      aria-label={`What happens: ${stepKinds[step.kind].label}`}
      placeholder={stepKinds[step.kind].description}
      className="min-w-0 flex-1"
      {...draft}
    />
  )
}
