import { useState } from 'react'
import { useMay } from '../../access/CapabilityGate.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { tellFailure } from '../tellFailure.ts'
import { ReopenReconciliationDialog } from './ReopenReconciliationDialog.tsx'
import { reopenReport } from './reconciliationReports.ts'

interface ReopenReportProps {
  report: { id: string; label: string }
  onClose: () => void
}

/** Asks for the reason and opens a sealed report again. It is rendered while it is asked. */
export function ReopenReport({ report, onClose }: ReopenReportProps) {
  const isAdmin = useMay('admin')
  const [isSubmitting, setIsSubmitting] = useState(false)
  const submit = async (reason: string) => {
    setIsSubmitting(true)
    try {
      await reopenReport({ report_id: report.id, reason, isAdmin })
      financeToast.success('Sign-off revoked — transactions reopened')
    } catch (error) {
      const { message = '' } = error as Error
      if (message.includes('period_locked')) {
        tellFailure(new Error('Period is locked — unlock it before reopening this reconciliation'))
      } else if (message.includes('reopen_reason_required')) {
        tellFailure(new Error('A reason of at least 3 characters is required'))
      } else {
        tellFailure(message ? error : new Error("Couldn't reopen reconciliation"))
      }
      // The dialog stays, with the reason that was typed.
      throw error
    } finally {
      setIsSubmitting(false)
    }
  }
  return (
    <ReopenReconciliationDialog
      open
      onOpenChange={(open) => !open && onClose()}
      reportLabel={report.label}
      isAdmin={isAdmin}
      isSubmitting={isSubmitting}
      onSubmit={submit}
    />
  )
}
