/*
 * Wraps the views built on the counted audience and decides what they show before there is
 * something to draw. QueryView gets the query and the failure text; its render function then picks
 * between the invitation to add readers, the hint that counting is under way, and the caller's
 * content. That content is framed by a notice where opens aren't counted and by the age of the
 * count.
 */
import { Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { relativeTime } from '../../parts/relativeTime.ts'
import type { CountedAudience } from '../parts/figureQueries.ts'
import { useCountsOpens } from '../parts/pieces.tsx'

interface AudienceViewProps {
  /**
   * Null is a valid answer: the query succeeded but no count exists yet. An empty list of stages
   * means something else, that the count found nobody.
   */
  query: QueryState<CountedAudience | null>
  /**
   * Called with figures that exist and have at least one stage, so callers needn't check for null.
   */
  children: (figures: CountedAudience) => ReactNode
}

/** Before anybody is on the list, nothing can be said of it. */
export function NoReaders() {
  const { open } = useFrame()
  return (
    <EmptyState
      icon={Users}
      title="No readers yet"
      description="Import your list, or let people join by a form. You see here how they read."
      actionLabel="Open audiences"
      onAction={() => open('audiences')}
    />
  )
}

/** Figures of the whole list, which are counted a while after somebody asks for the first time. */
export function AudienceView({ query, children }: AudienceViewProps) {
  // Read here and not in the render function below, since a hook must run in the same order on
  // each render. It is false only when the mail state says so outright, so no notice flashes up
  // while that state loads.
  const countsOpens = useCountsOpens()
  // The order of the tests matters. For null figures the optional chain gives undefined, which
  // isn't 0, so they pass the first test, fail the second and end at the counting hint.
  return (
    <QueryView query={query} failure="The figures of your readers could not be loaded.">
      {(figures) =>
        figures?.stages.length === 0 ? (
          <NoReaders />
        ) : figures ? (
          <>
            {!countsOpens && (
              <Notice title="Opens aren’t counted on this server">
                It has no public address yet. Without opens and clicks nobody is judged.
              </Notice>
            )}
            {children(figures)}
            <p className="text-muted-foreground text-xs">
              Counted {relativeTime(figures.counted_at)}
            </p>
          </>
        ) : (
          <EmptyState
            icon={Users}
            title="Your readers are being counted"
            description="This takes a moment the first time. The figures appear here by themselves."
          />
        )
      }
    </QueryView>
  )
}
