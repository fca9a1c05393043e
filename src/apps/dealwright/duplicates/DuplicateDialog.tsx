/*
 * Shows possible duplicates among contacts, companies and deals in a dialog, with switches for
 * kind and confidence. useDuplicates compares the CRM records, QueryView waits for its result or
 * error, and DuplicateGroups draws the groups and merges them. The dialog itself holds just the
 * two switches.
 */
import { useState } from 'react'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { capitalize } from '#lib/text.ts'
import { DuplicateGroups } from './DuplicateGroups.tsx'
import type { MergedKind } from './merge.ts'
import { useDuplicates } from './useDuplicates.ts'

interface DuplicateDialogProps {
  /**
   * Sets the kind shown at first; the user can switch afterwards.
   */
  kind: MergedKind
  onClose: () => void
}

/** Records that may be the same: one stays and takes along everything that hangs on the others. */
export function DuplicateDialog({ kind: first, onClose }: DuplicateDialogProps) {
  // Until the comparison is done, found is undefined and the labels show no counts.
  const { found, error } = useDuplicates()
  // Also the React key of DuplicateGroups, so a switch starts it anew without earlier dismissals
  // and choices. Changing the level keeps them.
  const [kind, setKind] = useState(first)
  // Narrows the groups shown, but not the counts in the labels of the kinds.
  const [level, setLevel] = useState<'all' | 'high' | 'medium' | 'low'>('all')
  return (
    <Dialog open isLive size="lg" title="Duplicates" onOpenChange={onClose}>
      <DialogBody className="flex flex-col gap-3">
        <div className="flex flex-wrap gap-2">
          <SegmentedControl
            label="Records"
            value={kind}
            onValueChange={setKind}
            options={(['contacts', 'companies', 'deals'] as const).map((value) => ({
              value,
              label: `${capitalize(value)}${found ? ` (${found[value].length})` : ''}`,
            }))}
          />
          <SegmentedControl
            label="Confidence"
            value={level}
            onValueChange={setLevel}
            options={(['all', 'high', 'medium', 'low'] as const).map((value) => ({
              value,
              label: capitalize(value),
            }))}
          />
        </div>
        <QueryView query={{ data: found, error, refetch: onClose }}>
          {(duplicates) => (
            <DuplicateGroups key={kind} kind={kind} found={duplicates} level={level} />
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
