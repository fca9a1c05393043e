import { Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { changesOf } from '#lib/changes.ts'
import { formErrors } from '#lib/fieldIssues.ts'
import { validateLoan } from '#lib/lending/validateLoan.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { useLeaveGuard } from '../kit/leaving.ts'
import { RecordHead } from '../kit/RecordHead.tsx'
import { useConfirm } from '../kit/useConfirm.ts'
import { LoanPapers } from './LoanPapers.tsx'
import {
  LoanCompanySection,
  LoanContactSection,
  LoanFinancialsSection,
  LoanRequestSection,
} from './LoanSections.tsx'
import { LoanStatusBadge } from './LoanStatusBadge.tsx'
import { fromLoanForm, toLoanForm } from './loanForm.ts'
import { addPapers, loanPaperTypes, removePaper } from './loanPapers.ts'
import {
  deleteDraft,
  type LoanApplication,
  type LoanDecision,
  useSaveLoanApplication,
  useSubmitLoanApplication,
  useWithdrawLoanApplication,
} from './loans.ts'
import { withdrawal } from './withdrawal.ts'

interface LoanEditorProps {
  loan?: LoanApplication
  /** What the reviewers asked, where the application came back. */
  question?: LoanDecision
}

/** The applicant's form, from the first draft to the answer of a question. */
export function LoanEditor({ loan, question }: LoanEditorProps) {
  const { user } = useAuth()
  const { open } = useFrame()
  const company = useActiveCompany()
  const confirm = useConfirm()
  const save = useSaveLoanApplication()
  const submit = useSubmitLoanApplication()
  const withdraw = useWithdrawLoanApplication()
  const [busy, run] = useBusy()
  const [opened, setOpened] = useState(() =>
    toLoanForm(loan, {
      legal_name: company?.legal_name || company?.name,
      trade_name: company?.name,
      industry: company?.industry ?? '',
      registration_number: company?.tax_registration_number ?? '',
      currency: company?.base_currency,
      contact_name: (user?.user_metadata.display_name as string | undefined) ?? '',
      contact_email: user?.email ?? '',
    }),
  )
  const [values, setValues] = useState(opened)
  const isDirty = changesOf(opened, values) !== undefined
  useLeaveGuard('loan', isDirty)
  const form = {
    values,
    set: (changes: Partial<typeof values>) => setValues((now) => ({ ...now, ...changes })),
  }

  // Kept, but not handed in: sent again, it is still the same application.
  const kept = useRef(loan?.id)
  const keep = async () => {
    const saved = await save({
      ...fromLoanForm(values),
      workspace_id: loan?.workspace_id ?? company!.workspace_id,
      ...(kept.current && { id: kept.current }),
    })
    kept.current = saved.id
    setOpened(values)
    return saved
  }
  const keepDraft = () => {
    const [issue] = validateLoan(values, false)
    if (issue) return void financeToast.error(issue.message)
    return run(async () => {
      const { id } = await keep()
      financeToast.success('Draft saved')
      if (!loan) setTimeout(() => open(`loans/${id}`))
    })
  }
  const attach = (files: File[]) => {
    const [issue] = validateLoan(values, false)
    if (issue) return void financeToast.error(issue.message)
    return run(async () => {
      const saved = loan && !isDirty ? loan : await keep()
      await addPapers(saved, files).catch(() => {})
      if (!loan) setTimeout(() => open(`loans/${saved.id}`))
    })
  }
  const takeBack = () =>
    run(async () => {
      if (!loan || !(await confirm(withdrawal))) return
      setOpened(values)
      await withdraw(loan.id)
    })
  const send = async () => {
    const issues = validateLoan(values, true)
    if (issues.length > 0) return formErrors(issues)
    const { id } = await keep()
    await submit(id)
    setTimeout(() => open(`loans/${id}`))
  }

  return (
    <Form onSubmit={send} className="@container mx-auto w-full max-w-4xl shrink-0 gap-5">
      <RecordHead
        title={loan ? loan.legal_name || 'Loan application' : 'New loan application'}
        status={loan && <LoanStatusBadge status={loan.status} />}
        back="All applications"
        onBack={() => open('loans')}
      >
        {loan?.status === 'draft' && (
          <IconButton
            icon={Trash2}
            label="Delete draft"
            onClick={async () => {
              if (!(await confirm({ title: 'Delete this draft?', confirmLabel: 'Delete' }))) return
              setOpened(values)
              await deleteDraft(loan.id)
              open('loans')
            }}
          />
        )}
      </RecordHead>
      {question && (
        <Notice tone="warning" title="The reviewers need more information">
          <span className="whitespace-pre-line">
            {question.notes || 'Complete your application and submit it again.'}
          </span>
        </Notice>
      )}
      <LoanCompanySection form={form} />
      <LoanRequestSection form={form} />
      <LoanContactSection form={form} />
      <LoanFinancialsSection form={form} />
      <section className="grid gap-3 rounded-lg border bg-card p-5">
        <div>
          <h3 className="font-semibold text-base">Papers</h3>
          <p className="text-muted-foreground">
            Annual accounts, bank statements, the register entry: what shows how the company stands.
          </p>
        </div>
        {loan && <LoanPapers loan={loan} onRemove={(paper) => void removePaper(loan, paper)} />}
        <FileDrop
          multiple
          accept={loanPaperTypes.join()}
          hint="PDF, pictures, Word and Excel files, up to 25 MB each"
          disabled={busy}
          onFiles={attach}
        />
      </section>
      <footer
        data-keeps-corner
        className="sticky -bottom-6 -mb-6 flex items-center justify-end gap-2 border-t bg-background py-3"
      >
        {question && (
          <Button variant="ghost" className="mr-auto" disabled={busy} onClick={takeBack}>
            Withdraw
          </Button>
        )}
        <Button variant="outline" busy={busy} onClick={keepDraft}>
          {loan && loan.status !== 'draft' ? 'Save' : 'Save draft'}
        </Button>
        <Button type="submit">{question ? 'Submit again' : 'Submit application'}</Button>
      </footer>
    </Form>
  )
}
