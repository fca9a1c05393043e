/*
 * Shows tests as plain cards or as a catalogue, and keeps the one that is looked at in its state.
 * A card sets that test, which mounts the dialog; closing clears it again. Both ways of taking a
 * test first wait for the saving and then open another page.
 */
import { SearchX } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { MarketCard } from './MarketCard.tsx'
import { ReadyTestCard } from './ReadyTestCard.tsx'
import { ReadyTestDialog } from './ReadyTestDialog.tsx'
import type { ReadyTest } from './readyTests.ts'
import { beginWith, copyReadyTest } from './useReadyTest.ts'

interface ReadyTestGridProps {
  tests: readonly ReadyTest[]
  /** As a catalogue: a press shows the questions first, and the best to begin with stand above. */
  isMarket?: boolean
}

/** Ready-made tests to look at and to take. */
export function ReadyTestGrid({ tests, isMarket }: ReadyTestGridProps) {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  // The test in the dialog; undefined means that no dialog is rendered.
  const [shown, setShown] = useState<ReadyTest>()
  const use = async (test: ReadyTest) => {
    // Waited for, so that the library opens after the copy is saved; if saving fails, the page
    // stays.
    await copyReadyTest(workspaceId, test)
    open('test-library')
  }
  // Stands below the hooks, which have to run in the same order on every render.
  if (tests.length === 0) return <EmptyState icon={SearchX} title="No tests found" />
  // These tests stay in the grid below as well. The row needs at least two: a single popular test
  // gets no row.
  const highlighted = isMarket ? tests.filter(({ popular }) => popular) : []
  return (
    <div className="@container">
      {highlighted.length > 1 && (
        <div className="mb-4 flex fade-sides snap-x gap-3 overflow-x-auto pb-1">
          {highlighted.map((test) => (
            <MarketCard key={test.id} test={test} isHighlighted onOpen={() => setShown(test)} />
          ))}
        </div>
      )}
      <div className="grid @2xl:grid-cols-2 @4xl:grid-cols-3 gap-3">
        {tests.map((test) =>
          isMarket ? (
            <MarketCard key={test.id} test={test} onOpen={() => setShown(test)} />
          ) : (
            <ReadyTestCard
              key={test.id}
              test={test}
              onOpen={() => setShown(test)}
              onUse={() => use(test)}
            />
          ),
        )}
      </div>
      {shown && (
        <ReadyTestDialog
          test={shown}
          onClose={() => setShown(undefined)}
          onUse={() => use(shown)}
          onBegin={async () => {
            const id = await beginWith(workspaceId, shown)
            open(`assessments/${id}`)
          }}
        />
      )}
    </div>
  )
}
