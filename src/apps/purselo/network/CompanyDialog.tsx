/*
 * Wraps the register's standard dialog so that a new company is first compared with those already
 * known. Only `add` is replaced; changing an existing company goes through the register's records
 * as they are.
 */
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { refuseTwin } from '../parts/refuseTwin.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { CompanyRow } from '../records/rows.ts'
import { companyKey } from '../records/sameRecord.ts'
import { companies } from './companyRegister.tsx'

/**
 * The id alone decides between changing and adding.
 */
interface CompanyDialogProps {
  /** The one to change; a new one without it. */
  id?: string
  onClose: () => void
}

export function CompanyDialog({ id, onClose }: CompanyDialogProps) {
  const { workspaceId = '', companies: known, companyRowOf, open } = useDealFlowState()
  const { records } = companies
  const add = async (values: CompanyRow) => {
    // Both names pass through `companyKey`, so they are compared by key and not letter by letter.
    const key = companyKey(values.name)
    const twin = known.find(({ name }) => companyKey(name) === key)
    // Closes this dialog before the twin opens, so the two don't lie over each other.
    const show = () => {
      onClose()
      if (twin) open({ kind: 'company', id: twin.id })
    }
    // Awaited before the record is added: if this rejects, `records.add` is never reached.
    await refuseTwin(twin?.name, show)
    return records.add(values as never)
  }
  return (
    <RegisterDialog
      register={{ ...companies, noun: 'Company', records: { ...records, add } as typeof records }}
      scopeId={workspaceId}
      entry={id ? companyRowOf(id) : undefined}
      onClose={onClose}
    />
  )
}
