import { useQuery } from '@tanstack/react-query'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { RunEditor } from './RunEditor.tsx'
import { RunList } from './RunList.tsx'
import { RunView } from './RunView.tsx'
import { wholeRun } from './useReimbursementRuns.ts'

export default function ReimbursementsPage() {
  const { detail, open } = useFrame()
  const canEdit = useMay('purchases.edit')
  const [id, isEdited] = detail.endsWith('/edit') ? [detail.slice(0, -5), true] : [detail, false]
  const isNew = id === 'new'
  const query = useQuery(wholeRun(id && !isNew ? id : undefined))
  const show = (place?: string) => open(place ? `reimbursements/${place}` : 'reimbursements')
  if (!id || (isNew && !canEdit)) return <RunList onOpen={show} />
  if (isNew) return <RunEditor onClose={show} />
  return (
    <QueryView query={query} failure="The reimbursement run could not be loaded.">
      {(run) =>
        !run ? (
          <RunList onOpen={show} />
        ) : isEdited && canEdit && run.status === 'draft' ? (
          <RunEditor key={id} run={run} onClose={() => show(id)} />
        ) : (
          <RunView key={id} run={run} onOpen={show} />
        )
      }
    </QueryView>
  )
}
