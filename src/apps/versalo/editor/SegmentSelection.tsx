import { Check, Lock, Repeat } from 'lucide-react'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import type { Segment } from '../records/segments.ts'
import { type Editor, segmentIn } from './useEditor.ts'

interface SegmentSelectionProps {
  editor: Editor
  selected: ReadonlySet<string>
  onSelect: (selected: ReadonlySet<string> | undefined) => void
}

const steps = [
  { status: 'confirmed', label: 'Confirm', icon: Check },
  { status: 'locked', label: 'Lock', icon: Lock },
  { status: 'translated', label: 'Open again', icon: Repeat },
] as const

/** What can be done with many segments at once. */
export const SegmentSelection = ({ editor, selected, onSelect }: SegmentSelectionProps) => (
  <SelectionBar
    count={selected.size}
    unit={['segment', 'segments']}
    onClear={() => onSelect(undefined)}
    commands={[
      {
        id: 'versalo.select.all',
        label: 'All shown',
        run: () => onSelect(new Set(editor.shown.map(({ id }) => id))),
      },
      ...steps.map(({ status, label, icon }) => ({
        id: `versalo.select.${status}`,
        label,
        icon,
        available: selected.size > 0,
        run() {
          const chosen = [...selected].flatMap((id) => segmentIn(editor.segments, id) ?? [])
          // Nobody can have confirmed what isn't there.
          const isFit = ({ target_text }: Segment) => status === 'locked' || target_text !== ''
          const ids = (list: readonly Segment[]) => list.map(({ id }) => id)
          editor.setStatus(ids(chosen.filter(isFit)), status)
          if (status === 'translated') {
            const isShut = (each: Segment) => each.status === 'locked' && !isFit(each)
            editor.setStatus(ids(chosen.filter(isShut)), 'untranslated')
          }
          onSelect(undefined)
        },
      })),
    ]}
  />
)
