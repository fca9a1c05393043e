/*
 * Offers commands for many segments at once: confirm, lock, open again, and select all that are
 * shown. A step looks up the chosen segments, keeps those it applies to and passes their ids to
 * editor.setStatus. When it has run, the selection is given up through onSelect(undefined), unless
 * the step answered false.
 */
import { Check, Lock, type LucideIcon, Repeat } from 'lucide-react'
import { confirm } from '#core/ui/confirm.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { plural } from '#lib/text.ts'
import type { QaIssue } from '../qa/runQaChecks.ts'
import { isDone, type Segment } from '../records/segments.ts'
import { type Editor, segmentIn } from './useEditor.ts'

interface SegmentSelectionProps {
  editor: Editor
  selected: ReadonlySet<string>
  /**
   * An empty set and undefined differ: with the empty set the selecting goes on with nothing
   * chosen, with undefined it ends.
   */
  onSelect: (selected: ReadonlySet<string> | undefined) => void
  issues: ReadonlyMap<string, readonly QaIssue[]>
}

interface Step {
  id: string
  label: string
  icon: LucideIcon
  /** False where somebody thought better of it. */
  run: () => unknown
}

const idsOf = (segments: readonly Segment[]) => segments.map(({ id }) => id)

/** What can be done with many segments at once. */
export function SegmentSelection({ editor, selected, onSelect, issues }: SegmentSelectionProps) {
  // Ids that no longer have a segment fall out here, because flatMap drops the empty array.
  const chosen = () => [...selected].flatMap((id) => segmentIn(editor.segments, id) ?? [])
  const steps: Step[] = [
    {
      id: 'confirm',
      label: 'Confirm',
      icon: Check,
      async run() {
        // Segments that are done or have a blank translation are passed over, so the number in the
        // question can be smaller than the number selected.
        const open = chosen().filter((each) => !isDone(each) && each.target_text.trim())
        const faulty = open.filter(({ id }) =>
          issues.get(id)?.some(({ severity }) => severity === 'error'),
        )
        // Only errors raise the question; warnings don't. If somebody agrees, the faulty ones are
        // confirmed along with the rest.
        if (faulty.length > 0) {
          const agreed = await confirm({
            title: `Confirm ${plural(open.length, 'segment')}?`,
            description: `The checks found errors in ${faulty.length} of them.`,
            confirmLabel: 'Confirm anyway',
          })
          // Keeps the selection, so that somebody can look at the faulty ones and try again.
          if (!agreed) return false
        }
        editor.setStatus(idsOf(open), 'confirmed')
      },
    },
    {
      id: 'lock',
      label: 'Lock',
      icon: Lock,
      run: () =>
        editor.setStatus(idsOf(chosen().filter(({ status }) => status !== 'locked')), 'locked'),
    },
    {
      id: 'open',
      label: 'Open again',
      icon: Repeat,
      run() {
        const done = chosen().filter(isDone)
        // Where a segment goes back to depends on its text: one with words becomes translated, a
        // blank one untranslated. groupBy makes no key for a group without members, hence the
        // empty defaults.
        const { written = [], empty = [] } = Object.groupBy(done, ({ target_text }) =>
          target_text.trim() ? 'written' : 'empty',
        )
        editor.setStatus(idsOf(written), 'translated')
        editor.setStatus(idsOf(empty), 'untranslated')
      },
    },
  ]
  return (
    <SelectionBar
      count={selected.size}
      unit={['segment', 'segments']}
      onClear={() => onSelect(undefined)}
      commands={[
        {
          id: 'versalo.select.all',
          label: 'All shown',
          // Replaces the selection instead of adding to it, so chosen segments that a filter hides
          // are dropped.
          run: () => onSelect(new Set(editor.shown.map(({ id }) => id))),
        },
        ...steps.map(({ id, label, icon, run }) => ({
          id: `versalo.select.${id}`,
          label,
          icon,
          available: selected.size > 0,
          run: async () => {
            // Steps that return nothing count as carried out; just an explicit false leaves the
            // selection standing.
            if ((await run()) !== false) onSelect(undefined)
          },
        })),
      ]}
    />
  )
}
