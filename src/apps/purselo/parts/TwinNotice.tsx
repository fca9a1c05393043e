/*
 * Warns that another record has the same name and offers to open it or to merge the two. The
 * merging itself is left to the caller's onJoin.
 */
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'

interface TwinNoticeProps {
  /** Another record of the same name. */
  name: string
  /**
   * Offered to readers too, as it changes nothing; joining needs the right to edit.
   */
  onShow: () => void
  onJoin: () => void
}

/** Two partners noted the same company or person, each on their own. */
export function TwinNotice({ name, onShow, onJoin }: TwinNoticeProps) {
  const { canEdit } = useDealFlowState()
  // Waits for the answer, since joining removes the other record. Declining leaves both as they
  // are.
  const join = async () => {
    const agreed = await confirm({
      title: `Bring both together?`,
      description: `All that belongs to the other “${name}” moves here, and it goes. Ctrl+Z takes it back.`,
      confirmLabel: 'Bring together',
    })
    if (agreed) onJoin()
  }
  return (
    <Notice title={`There is another “${name}”`}>
      <div className="mt-1 flex flex-wrap gap-2">
        <Button size="sm" variant="outline" onClick={onShow}>
          Open it
        </Button>
        {canEdit && (
          <Button size="sm" variant="outline" onClick={join}>
            It’s the same
          </Button>
        )}
      </div>
    </Notice>
  )
}
