/*
 * Lists the A/B tests of a workspace, each on a card from which it can be started, paused, ended
 * or deleted, and opens the dialog for a new one. A card asks for the workspace's figures, joins
 * them with its test into variants, and has these judged for the best one and how sure that is.
 * Cards keep no status of their own: the buttons call runTest or tests.remove, and what is drawn
 * follows from the test that is passed in.
 */
import { useQuery } from '@tanstack/react-query'
import { FlaskConical, Pause, Play, Trash2, Trophy } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Page, PageHeader } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { capitalize } from '#lib/text.ts'
import { useInquira } from '../parts/useInquira.ts'
import { useForms } from '../records/forms.ts'
import { ABVariantCard } from './ABVariantCard.tsx'
import { NewTestDialog } from './NewTestDialog.tsx'
import { type FormTest, runTest, testFigures, tests, variantsOf, verdict } from './tests.ts'

/**
 * A status without an entry here, such as draft, gets the neutral badge.
 */
const tones = { running: 'success', paused: 'warning', completed: 'primary' } as const

/** Versions of a form side by side, to see which more people answer. */
export default function TestsView() {
  const { workspaceId } = useInquira()
  const { query } = tests.useList(workspaceId)
  // The dialog needs a workspace id as well. If the button is pressed before the id is known, the
  // dialog appears once it is.
  const [isAdding, setAdding] = useState(false)
  return (
    <Page>
      <PageHeader
        title="A/B tests"
        description="Visitors are shared out among published versions of a form."
        actions={<Button onClick={() => setAdding(true)}>New test</Button>}
      />
      <QueryView
        query={query}
        failure="The tests could not be loaded."
        empty={
          <EmptyState
            icon={FlaskConical}
            title="No tests yet"
            description="Publish a form, change it, publish it again: then compare the two versions."
            actionLabel="New test"
            onAction={() => setAdding(true)}
            isSecondOffer
          />
        }
      >
        {(rows) => rows.map((test) => <TestCard key={test.id} test={test} />)}
      </QueryView>
      {isAdding && workspaceId && (
        <NewTestDialog workspaceId={workspaceId} onClose={() => setAdding(false)} />
      )}
    </Page>
  )
}

/**
 * One test with its variants and controls. The status decides what is offered: a running test can
 * be paused, a draft or paused one started, and a completed one neither. Ending it takes a running
 * or paused test with at least one visitor, and the progress bar is hidden for a draft.
 */
function TestCard({ test }: { test: FormTest }) {
  const { id, name, goal, status, form_id, min_sample_size } = test
  const { forms } = useForms()
  const { figure } = useNotation()
  // The figures are asked for by workspace and not by test, so picking out what belongs to this
  // test is left to variantsOf. The data is undefined until it has loaded, and the variants are
  // built from the test even then.
  const { data } = useQuery(testFigures(test.workspace_id))
  const variants = variantsOf(test, data)
  // This has to come after variantsOf, as the verdict is reached on the variants with their
  // figures filled in.
  const { best, confidence, visitors, isClear } = verdict(test, variants)
  // With no best variant the rate is 0. Variants without views also have to be kept from matching
  // that 0 and looking like leaders, which ABVariantCard does by checking their views.
  const bestRate = best?.conversionRate ?? 0
  // The variant marked as control is looked up by its flag, so its place in the list doesn't
  // matter. Without one, the cards get 0 to compare with.
  const controlRate = variants.find(({ isControl }) => isControl)?.conversionRate ?? 0
  const finish = async () => {
    // There may be no best variant, and both its name and its id are needed below.
    if (!best) return
    // An unclear result changes the wording but doesn't prevent ending the test. The question then
    // gives the numbers, for example 80% sure after 120 of 200 visitors.
    const isSure = await confirm({
      title: `End the test with “${best.name}”?`,
      description: isClear
        ? 'From now on everybody gets this version.'
        : `It isn’t clear yet that it is better: ${confidence}% sure after ${figure(visitors)} of ${figure(min_sample_size)} visitors. From now on everybody gets this version.`,
      confirmLabel: 'End the test',
    })
    // The best variant is the one from the render in which the button was clicked. If new figures
    // arrive while the question is open, the version that was named in it is still the one that
    // wins.
    if (isSure) await runTest(id, 'completed', best.id)
  }
  // Deleting is offered in every status, also while the test is running, so this question is the
  // one step between the click and the removal.
  const remove = async () => {
    const isSure = await confirm({
      title: `Delete the test “${name}”?`,
      description: 'The form and its answers stay.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await tests.remove(id)
  }
  // The bar gets visitors divided by the number needed: 50 of 200 gives 0.25. Nothing here stops a
  // test at the needed number, so the fraction can pass 1, as with 250 of 200, which gives 1.25.
  return (
    <Card className="shrink-0">
      <header className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <div className="min-w-0 flex-1 basis-56">
          <h2 className="flex items-center gap-2 font-medium">
            {name}
            <Badge tone={tones[status as keyof typeof tones] ?? 'neutral'}>
              {capitalize(status)}
            </Badge>
          </h2>
          <p className="truncate text-muted-foreground text-xs">
            {forms.find((form) => form.id === form_id)?.title} · {goal}
          </p>
        </div>
        {status !== 'draft' && (
          <div className="w-44 text-xs">
            <p className="flex justify-between">
              <span>{confidence}% sure</span>
              <span className="text-muted-foreground">
                {figure(visitors)} of {figure(min_sample_size)}
              </span>
            </p>
            <Bar fraction={visitors / min_sample_size} className="mt-1" />
          </div>
        )}
        {status === 'running' ? (
          <Button variant="outline" size="sm" onClick={() => runTest(id, 'paused')}>
            <Pause aria-hidden /> Pause
          </Button>
        ) : (
          status !== 'completed' && (
            <Button variant="outline" size="sm" onClick={() => runTest(id, 'running')}>
              <Play aria-hidden /> Start
            </Button>
          )
        )}
        {(status === 'running' || status === 'paused') && visitors > 0 && (
          <Button variant="outline" size="sm" onClick={finish}>
            <Trophy aria-hidden /> End with the best
          </Button>
        )}
        <IconButton icon={Trash2} size="icon-sm" label="Delete test" onClick={remove} />
      </header>
      <div className="mt-4 grid grid-cols-[repeat(auto-fit,minmax(min(100%,19rem),1fr))] gap-3">
        {variants.map((variant) => (
          <ABVariantCard
            key={variant.id}
            variant={variant}
            bestRate={bestRate}
            controlRate={controlRate}
            status={status}
          />
        ))}
      </div>
    </Card>
  )
}
