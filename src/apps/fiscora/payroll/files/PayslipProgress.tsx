import { useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { friendlyErrorMessage } from '../../kit/friendlyErrorMessage.ts'
import { usePayrollEmployees } from '../people/employees.ts'
import type { WholePayRun } from '../runs/payRuns.ts'
import { generatePayslips } from './payslips.ts'

/** Writes a pay run's payslips while it is shown, and says how far it is. */
export function PayslipProgress({ run, onDone }: { run: WholePayRun; onDone: () => void }) {
  const company = useActiveCompany()
  const { query } = usePayrollEmployees()
  const formats = useFinanceFormats()
  const [done, setDone] = useState(0)
  const stop = useRef<AbortController>(undefined)
  const employees = query.data

  useEffect(() => {
    if (!company || !employees || stop.current) return
    const controller = new AbortController()
    stop.current = controller
    generatePayslips({
      run,
      company,
      employees,
      formats,
      onProgress: setDone,
      signal: controller.signal,
    })
      .then(
        (count) => toast.success('Generated', { description: plural(count, 'payslip') }),
        (error) => toast.error(friendlyErrorMessage(error)),
      )
      .finally(onDone)
  }, [company, employees, run, formats, onDone])
  // Whoever leaves the pay run ends it; the payslips written so far stay.
  useEffect(() => () => stop.current?.abort(), [])

  return (
    <div className="flex shrink-0 items-end gap-4 rounded-lg border bg-card px-4 py-3">
      <Progress
        className="flex-1"
        label="Writing payslips"
        value={done}
        max={run.lines.length}
        valueText={`${done} of ${run.lines.length}`}
      />
      <Button variant="outline" size="sm" onClick={() => stop.current?.abort()}>
        Stop
      </Button>
    </div>
  )
}
