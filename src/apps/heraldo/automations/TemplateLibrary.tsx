/*
 * Shows the templates from which an automation can be started: the workspace's own, read from
 * storage, and the built-in ones from code. Both kinds are drawn by the same cards and opened in
 * the same dialog, so stored rows are first brought into the shape of a template. A click on a
 * card puts its template into the page's state, which is what opens the dialog; closing clears it.
 * From the dialog a template is deployed as a new automation or, if it is a stored one, deleted.
 */
import { ChevronRight, Trash } from 'lucide-react'
import { Fragment, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { readObject } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { deployTemplate, storedTemplates } from './automations.ts'
import { builtinTemplates, categoryOf, difficultyOf } from './builtinTemplates.ts'
import { lookOfStep } from './stepLooks.ts'
import { type AutomationTemplate, automationTemplateStats } from './templateStats.ts'

/** Workflows to begin with: those of the workspace, and a few that come with the app. */
export default function TemplateLibrary() {
  const { workspaceId } = useMarketing()
  const { query } = storedTemplates.useList(workspaceId)
  // Holds the whole template rather than its id, because a built-in one could not be looked up
  // among the stored rows. Undefined means the dialog is closed.
  const [opened, setOpened] = useState<AutomationTemplate>()
  // Shared by both sections, so stored and built-in templates look and open alike.
  const cards = (list: readonly AutomationTemplate[]) => (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(19rem,1fr))] gap-4">
      {list.map((template) => (
        <li key={template.id}>
          <AutomationTemplateCard template={template} onOpen={() => setOpened(template)} />
        </li>
      ))}
    </ul>
  )
  return (
    <Page>
      <QueryView query={query} failure="The templates could not be loaded.">
        {(rows) => {
          // Stored steps are only cast to the type the cards expect, with no check of their shape,
          // while the trigger settings are read through readObject.
          const own = rows.map((row) => ({
            ...row,
            steps: row.steps as unknown as AutomationTemplate['steps'],
            trigger_config: readObject(row.trigger_config),
          }))
          // Counts the workspace's own templates only. With none of them the section is left out,
          // and the built-in ones stand alone.
          const { total, totalUses } = automationTemplateStats(own)
          return (
            total > 0 && (
              <Section title="Yours" description={`Used ${writeFigure(totalUses)} times`}>
                {cards(own)}
              </Section>
            )
          )
        }}
      </QueryView>
      <Section
        title="To begin with"
        description="Save any automation as a template, and it stands here too."
      >
        {cards(builtinTemplates)}
      </Section>
      {opened && (
        <AutomationTemplateDialog template={opened} onClose={() => setOpened(undefined)} />
      )}
    </Page>
  )
}

/**
 * Keeps the row of icons on a card short; the steps beyond it are only counted.
 */
const mostIcons = 5

interface AutomationTemplateCardProps {
  template: AutomationTemplate
  onOpen: () => void
}

/**
 * The name is the real button, and its “after” layer is stretched over the card, which makes the
 * whole card clickable with a single control for the keyboard. That depends on the card being
 * positioned “relative”: without it the layer would spread over some outer element.
 */
export function AutomationTemplateCard({ template, onOpen }: AutomationTemplateCardProps) {
  const category = categoryOf(template.category)
  const difficulty = difficultyOf(template.difficulty)
  // Negative or zero when all icons fit, and then no remainder is written. Seven steps give 2 and
  // show “+2”, while three give -2 and show nothing.
  const further = template.steps.length - mostIcons
  return (
    <Card interactive className="relative flex h-full flex-col gap-3">
      <div className="flex items-start gap-3">
        <span aria-hidden className="text-xl">
          {category.emoji}
        </span>
        <div className="min-w-0 flex-1">
          <button
            type="button"
            onClick={onOpen}
            className="block max-w-full truncate font-medium after:absolute after:inset-0"
          >
            {template.name}
          </button>
          <p className="text-muted-foreground text-xs">
            {category.label} · {template.channel}
          </p>
        </div>
        <Badge tone={difficulty.tone}>{difficulty.label}</Badge>
      </div>
      <p className="line-clamp-2 text-muted-foreground">{template.description}</p>
      <p className="flex items-center gap-1">
        {template.steps.slice(0, mostIcons).map((step, place) => {
          // Only the icon is drawn, so the step's label goes into its title and its accessible
          // name.
          const { icon: Icon, ink } = lookOfStep(step)
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a template's steps may have no id yet.
            <Fragment key={place}>
              {place > 0 && <ChevronRight aria-hidden className="size-3 text-muted-foreground" />}
              <span title={step.label}>
                <Icon aria-label={step.label} className={`size-4 ${ink}`} />
              </span>
            </Fragment>
          )
        })}
        {further > 0 && <span className="ml-1 text-muted-foreground text-xs">+{further}</span>}
      </p>
      <p className="mt-auto flex justify-between text-muted-foreground text-xs tabular-nums">
        <span>{template.estimated_time || 'N/A'}</span>
        <span>{counted(template.steps.length, 'step')}</span>
        {template.avg_performance_score > 0 && <span>{template.avg_performance_score}%</span>}
        <span>{counted(template.use_count, 'use')}</span>
      </p>
    </Card>
  )
}

interface AutomationTemplateDialogProps {
  template: AutomationTemplate
  onClose: () => void
}

/**
 * The full view of a template, with all its steps and tags. Deploying needs the right to edit, and
 * so does deleting, which is moreover offered only for ids that do not begin with “builtin-”, as
 * the others have no stored row to remove.
 */
export function AutomationTemplateDialog({ template, onClose }: AutomationTemplateDialogProps) {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const [isDeploying, setDeploying] = useState(false)
  const category = categoryOf(template.category)
  const difficulty = difficultyOf(template.difficulty)
  // The dialog closes and the new automation opens only after deployTemplate has resolved with an
  // id. If it fails, both are skipped and the dialog stays open; the button's handler swallows the
  // rejection so that it does not surface as an unhandled one.
  const deploy = async () => {
    if (!workspaceId) return
    // Disables the button while the request runs, so a second click cannot make a second
    // automation.
    setDeploying(true)
    try {
      const { id } = await deployTemplate(workspaceId, template)
      onClose()
      open(`automation/${id}`)
    } finally {
      // Runs after a failure too, which makes the button usable again for another try.
      setDeploying(false)
    }
  }
  // Nothing is deleted unless the question is confirmed. The dialog closes after the removal has
  // resolved, so a failed removal leaves it open with the template still in view.
  const remove = async () => {
    const question = { title: `Delete “${template.name}”?`, confirmLabel: 'Delete' }
    if (!(await confirm({ ...question, destructive: true }))) return
    await storedTemplates.remove(template.id)
    onClose()
  }
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={`${category.emoji} ${template.name}`}
      description={template.description}
    >
      <DialogBody className="flex flex-col gap-4">
        <p className="flex flex-wrap gap-2">
          <Badge>{category.label}</Badge>
          <Badge tone={difficulty.tone}>{difficulty.label}</Badge>
          {template.estimated_time && <Badge>{template.estimated_time}</Badge>}
          {template.avg_performance_score > 0 && <Badge>{template.avg_performance_score}%</Badge>}
          <Badge>{counted(template.use_count, 'deploy')}</Badge>
        </p>
        <section>
          <h3 className="font-medium">Workflow Steps</h3>
          <ol className="mt-2 divide-y rounded-lg border">
            {template.steps.map((step, place) => {
              // Here the label is written out beside the icon, so the icon is hidden from screen
              // readers, unlike on the card.
              const { icon: Icon, ink } = lookOfStep(step)
              return (
                // biome-ignore lint/suspicious/noArrayIndexKey: a template's steps may have no id yet.
                <li key={place} className="flex items-center gap-3 px-3 py-2">
                  <Icon aria-hidden className={`size-4 ${ink}`} />
                  <span className="min-w-0 flex-1 truncate">{step.label}</span>
                  <span className="text-muted-foreground text-xs">{capitalize(step.type)}</span>
                  <span className="text-muted-foreground text-xs">Step {place + 1}</span>
                </li>
              )
            })}
          </ol>
        </section>
        {template.tags.length > 0 && (
          <p className="flex flex-wrap gap-1.5">
            {template.tags.map((tag) => (
              <Badge key={tag} tone="outline">
                {tag}
              </Badge>
            ))}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        {canEdit && !template.id.startsWith('builtin-') && (
          <IconButton
            icon={Trash}
            label="Delete the template"
            variant="ghost"
            className="mr-auto"
            onClick={remove}
          />
        )}
        <DialogClose>Cancel</DialogClose>
        <Button disabled={isDeploying || !canEdit} onClick={() => deploy().catch(() => {})}>
          {isDeploying ? 'Deploying…' : 'Deploy as Draft'}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
