/*
 * Draws a notice for each conflict of the matter that has neither a resolved_at nor a waived_at,
 * and nothing when none is left. The severity 'conflict' gets the destructive tone and the firm
 * title; a different severity is shown as a warning of a possible conflict.
 */
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { matterConflicts } from '../records/conflicts.ts'
import type { Matter } from '../records/matters.ts'

/** What stands between us and a matter, as long as nobody has decided about it. */
export function MatterConflicts({ matter }: { matter: Matter }) {
  const { open } = useFrame()
  const { rows } = matterConflicts.useList(matter.id)
  return rows
    .filter(({ resolved_at, waived_at }) => !resolved_at && !waived_at)
    .map(({ id, severity, reason }) => (
      <Notice
        key={id}
        tone={severity === 'conflict' ? 'destructive' : 'warning'}
        title={severity === 'conflict' ? 'Conflict' : 'Possible conflict'}
        actions={
          <Button size="sm" variant="outline" onClick={() => open(`conflicts/${id}`)}>
            Look at it
          </Button>
        }
      >
        {reason}
      </Notice>
    ))
}
