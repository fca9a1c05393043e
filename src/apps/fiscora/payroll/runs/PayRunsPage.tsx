import { useQuery } from '@tanstack/react-query'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { NewPayRun } from './NewPayRun.tsx'
import { PayRunList } from './PayRunList.tsx'
import { PayRunView } from './PayRunView.tsx'
import { payRun } from './payRuns.ts'

const live = ['ledgra_pay_runs'] as const

export default function PayRunsPage() {
  const { detail, open } = useFrame()
  const { companyId } = useCompanyContext()
  const canEdit = useMay('payroll.edit')
  const [id, lineId] = detail.split('/')
  const isNew = id === 'new'
  const query = useQuery(payRun(id && !isNew ? id : undefined))
  useLiveRows(live, 'company_id', companyId)
  const show = (place?: string) => open(place ? `pay-runs/${place}` : 'pay-runs')
  if (!id || (isNew && !canEdit)) return <PayRunList onOpen={show} />
  if (isNew) return <NewPayRun onClose={show} />
  return (
    <QueryView query={query} failure="The pay run could not be loaded.">
      {(run) =>
        run ? <PayRunView run={run} lineId={lineId} onOpen={show} /> : <PayRunList onOpen={show} />
      }
    </QueryView>
  )
}
