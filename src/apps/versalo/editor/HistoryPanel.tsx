/*
 * Shows what happened to a segment's text as a timeline, each entry with its author, time and a
 * word-by-word comparison. The panel loads the revisions and passes them to the timeline, which
 * turns them into activities for the label and time but goes back to the revision for the texts
 * and the author. Restoring is left to the parent: it receives the earlier text and decides how to
 * store it. Without onRestore the history is for reading only.
 */
import { useQuery } from '@tanstack/react-query'
import { History, RotateCcw } from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { tokenDiff } from '../parts/wordDiff.ts'
import {
  type Revision,
  revisionsOf,
  revisionsToActivities,
  type SegmentActivity,
} from '../records/revisions.ts'
import type { Segment } from '../records/segments.ts'

/**
 * The Record type demands a label for each action, so a new action fails the type check until it
 * is named here.
 */
const labels: Record<SegmentActivity['action'], string> = {
  edit: 'Edited',
  mt: 'Machine translation',
  propagate: 'Filled from a repetition',
  revert: 'Taken back',
  confirm: 'Confirmed',
  lock: 'Locked',
}

interface HistoryPanelProps {
  segment: Segment
  /** Puts an earlier text back. */
  onRestore?: (text: string) => void
}

export function HistoryPanel({ segment, onRestore }: HistoryPanelProps) {
  // updated_at goes in beside the id, so the query is described anew when the segment has changed
  // and not just when another one is chosen.
  const query = useQuery(revisionsOf(segment.id, segment.updated_at))
  return (
    <QueryView
      query={query}
      failure="The history could not be loaded."
      empty={
        <EmptyHint
          icon={History}
          title="No activity recorded for this segment."
          hint="Each change of its text will stand here."
        />
      }
    >
      {(revisions) => <Timeline revisions={revisions} onRestore={onRestore} />}
    </QueryView>
  )
}

function Timeline({
  revisions,
  onRestore,
}: Pick<HistoryPanelProps, 'onRestore'> & { revisions: Revision[] }) {
  // The names are asked for once for the whole list, and the function that comes back is then used
  // row by row.
  const nameOf = usePeople(revisions.map(({ created_by }) => created_by))
  const { shortMoment } = useNotation()
  // revisionsToActivities reads the kind of change from change_type, while the records carry it as
  // revision_type, so it is copied across under that name.
  const activities = revisionsToActivities(
    revisions.map((revision) => ({ ...revision, change_type: revision.revision_type })),
  )
  return (
    <ol className="flex flex-col gap-3">
      {activities.map(({ id, action, timestamp }, i) => {
        // The activity and its revision are matched by position. This holds as long as
        // revisionsToActivities returns one activity for each revision in the same order; if it
        // ever sorted, merged or dropped some, texts and authors would stand beside the wrong
        // label. An empty previous text gets no restore button, so the first filling of a segment
        // cannot be undone to blank from here.
        const { previous_text, new_text, created_by } = revisions[i]!
        return (
          <li key={id}>
            <p className="flex min-h-6 items-center gap-1.5">
              <span className="font-medium">{labels[action]}</span>
              <span className="truncate text-muted-foreground text-xs">
                {nameOf(created_by).name}, {shortMoment(timestamp)}
              </span>
              {onRestore && previous_text && (
                <IconButton
                  icon={RotateCcw}
                  size="icon-sm"
                  label="Put back what stood there before"
                  className="ml-auto"
                  onClick={() => onRestore(previous_text)}
                />
              )}
            </p>
            <p className="line-clamp-4 break-words">
              <InlineDiff before={previous_text} after={new_text} />
            </p>
          </li>
        )
      })}
    </ol>
  )
}

/**
 * The keys are the types that tokenDiff gives its pieces, so a look is found by direct lookup.
 * Removed and added pieces differ by strike-through and weight as well as by colour.
 */
const tokenLooks = {
  same: 'text-muted-foreground',
  removed: 'text-destructive line-through',
  added: 'font-medium text-success',
}

/**
 * Joins the old and new wording in one run of text. Going from "red car" to "blue car" strikes out
 * "red", stresses "blue" and leaves "car" muted.
 */
export const InlineDiff = ({ before, after }: { before: string; after: string }) =>
  tokenDiff(before, after).map(({ text, type }, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text keep their order
    <span key={i} className={tokenLooks[type]}>
      {text}
    </span>
  ))
