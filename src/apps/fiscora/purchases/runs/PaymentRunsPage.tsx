import { useQuery } from '@tanstack/react-query'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { PaymentRunEditor } from './PaymentRunEditor.tsx'
import { PaymentRunList } from './PaymentRunList.tsx'
import { PaymentRunView } from './PaymentRunView.tsx'
import { paymentRun } from './paymentRuns.ts'

export default function PaymentRunsPage() {
  const { detail, open } = useFrame()
  const canEdit = useMay('purchases.edit')
  const isNew = detail === 'new'
  const query = useQuery(paymentRun(detail && !isNew ? detail : undefined))
  const show = (id?: string) => open(id ? `bill-payments/${id}` : 'bill-payments')
  if (!detail || (isNew && !canEdit)) return <PaymentRunList onOpen={show} />
  if (isNew) return <PaymentRunEditor onClose={show} />
  return (
    <QueryView query={query} failure="The payment run could not be loaded.">
      {(run) =>
        run ? <PaymentRunView run={run} onClose={show} /> : <PaymentRunList onOpen={show} />
      }
    </QueryView>
  )
}
