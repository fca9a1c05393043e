import { useQuery } from '@tanstack/react-query'
import { CheckCheck, LockOpen, PenLine } from 'lucide-react'
import { useMemo, useState } from 'react'
import { createPortal } from 'react-dom'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { pairWithBooks } from '#lib/banking/pairWithBooks.ts'
import { isOpenLine, sumUpDesk } from '#lib/banking/reconcile/deskSums.ts'
import {
  checkReconciliationSignOff,
  describeSignOffCheck,
  validateReconciliationDraft,
} from '#lib/banking/reconcile/signOff.ts'
import { bookedDigits } from '#lib/currency.ts'
import { toNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { DisabledWithTooltip } from '../../access/DisabledWithTooltip.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { friendlyErrorMessage } from '../../kit/friendlyErrorMessage.ts'
import { BalanceStrip } from './BalanceStrip.tsx'
import { BankMatchPanel } from './BankMatchPanel.tsx'
import { applyAutoMatches } from './matchLines.ts'
import { ReopenReport } from './ReopenReport.tsx'
import { type Desk, matchDefaults } from './reconciliationDesk.ts'
import {
  finalizeReconciliation,
  reconciliationReports,
  verifyArchives,
} from './reconciliationReports.ts'
import { SignOffDialog } from './SignOffDialog.tsx'

interface DeskViewProps {
  bank: { id: string; account_name: string; currency: string }
  desk: Desk
  /** In the toolbar, which stands before there are lines. */
  commandPlace: HTMLElement | null
}

/** The lines of a month beside the books, and the way to its signature. */
export function DeskView({ bank, desk, commandPlace }: DeskViewProps) {
  const { companyId } = useCompanyContext()
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const [canEdit, canApprove] = [useMay('banking.edit'), useMay('banking.approve')]
  const reports = useQuery(reconciliationReports(companyId)).data
  const [typed, setTyped] = useState<{ opening?: string; closing?: string }>({})
  const [isSigning, setIsSigning] = useState(false)
  const [reopened, setReopened] = useState<{ id: string; label: string }>()
  const defaults = useMemo(() => matchDefaults(company?.settings), [company?.settings])
  const money = useMemo(
    () => (amount: number) => formats.money(amount, bank.currency),
    [formats, bank.currency],
  )

  const written = (amount: number | null) =>
    amount === null ? '' : amount.toFixed(bookedDigits(bank.currency))
  const opening = typed.opening ?? written(desk.opening)
  const closing = typed.closing ?? written(desk.closing)
  const { lines, postings, until } = desk
  const sums = useMemo(
    () =>
      sumUpDesk(lines, postings, { opening: toNumber(opening), closing: toNumber(closing), until }),
    [lines, postings, opening, closing, until],
  )
  const pairs = useMemo(
    () =>
      defaults.isAutomatic
        ? pairWithBooks(
            lines.filter(isOpenLine),
            postings.filter(({ is_reconciled }) => !is_reconciled),
            defaults,
          )
        : [],
    [lines, postings, defaults],
  )
  const check = checkReconciliationSignOff({
    status: 'draft',
    difference: sums.difference,
    txns: lines.map((line) => ({ reconciled: !isOpenLine(line) })),
  })
  const reconciled = [...lines.filter(({ status }) => status !== 'excluded'), ...sums.seen]
  const blocker = !canApprove
    ? 'Whoever may approve in this company signs off'
    : closing === ''
      ? 'Enter the closing balance of the statement'
      : reconciled.length === 0 && lines.length === 0
        ? 'There is nothing to sign off in this period'
        : check.ok
          ? undefined
          : describeSignOffCheck(check)
  // Where nothing is sealed yet, the first line that was seen begins the period.
  const firstSeen = [...lines, ...sums.seen].map(({ date }) => date).sort()[0]
  const start = desk.is_first ? (firstSeen ?? desk.start) : desk.start

  const matchSure: Command = {
    id: 'reconcile.sure',
    label: pairs.length > 0 ? `Match ${plural(pairs.length, 'sure pair')}` : 'Match sure pairs',
    icon: CheckCheck,
    shortcut: '⇧⌘M',
    available: canEdit && pairs.length > 0,
    run: () => applyAutoMatches(companyId!, pairs),
  }
  const signOff: Command = {
    id: 'reconcile.sign',
    label: 'Sign off',
    icon: PenLine,
    available: !blocker,
    run: () => setIsSigning(true),
  }
  const last = reports?.find(
    ({ bank_account_id, status }) => bank_account_id === bank.id && status === 'signed_off',
  )
  const reopen: Command = {
    id: 'reconcile.reopen',
    label: last ? `Sealed until ${formats.day(last.period_end)}. Reopen it` : 'Reopen',
    icon: LockOpen,
    available: last !== undefined,
    run: () =>
      setReopened({ id: last!.id, label: `${last!.report_number} (${bank.account_name})` }),
  }
  useCommands([matchSure, signOff])

  const finalize: Parameters<typeof SignOffDialog>[0]['onSubmit'] = async ({
    signature_name,
    notes,
    statement,
  }) => {
    const issues = validateReconciliationDraft({
      bank_account_id: bank.id,
      period_start: start,
      period_end: until,
      opening_balance: opening,
      closing_balance: closing,
    })
    if (issues.length > 0) throw new Error(issues.map(({ message }) => message).join('; '))
    let id: string
    try {
      id = await finalizeReconciliation({
        bankAccountId: bank.id,
        periodStart: start,
        periodEnd: until,
        openingBalance: toNumber(opening),
        closingBalance: toNumber(closing),
        signatureName: signature_name,
        notes,
        txnIds: reconciled.map((line) => line.id),
        statement,
      })
    } catch (error) {
      const { message = '' } = error as Error
      throw message.includes('period_locked')
        ? new Error('Period is locked — unlock it before signing off this reconciliation')
        : message
          ? error
          : new Error("Couldn't finalize reconciliation")
    }
    financeToast.success(`Signed off · ${plural(reconciled.length, 'transaction')} reconciled`)
    setTyped({})
    // The month is sealed already; the server archives it later too, should this fail or not be theirs to do.
    if (!canEdit) return
    void verifyArchives([id], { autoHeal: true })
      .then(([result]) => {
        if (result?.healError) throw new Error(result.healError)
      })
      .catch((error) => {
        console.warn('[fiscora] inline finalize archival failed', error)
        financeToast.warn('Reconciliation sealed, but archive upload failed', {
          description: friendlyErrorMessage(
            error,
            'The report archive will be re-attempted by the archive healer.',
          ),
        })
      })
  }

  const signButton = <CommandButton command={signOff} size="sm" variant="default" />
  return (
    <>
      {commandPlace &&
        createPortal(
          <>
            {last && <CommandButton command={reopen} size="icon-sm" />}
            <div className="ml-auto flex flex-wrap gap-2">
              {canEdit && pairs.length > 0 && (
                <CommandButton command={matchSure} size="sm" variant="outline" />
              )}
              {blocker ? (
                <DisabledWithTooltip tooltip={blocker}>{signButton}</DisabledWithTooltip>
              ) : (
                signButton
              )}
            </div>
          </>,
          commandPlace,
        )}
      <BalanceStrip
        opening={opening}
        closing={closing}
        sums={sums}
        lineCount={lines.length}
        currency={bank.currency}
        money={money}
        onOpening={(text) => setTyped((now) => ({ ...now, opening: text }))}
        onClosing={(text) => setTyped((now) => ({ ...now, closing: text }))}
      />
      <BankMatchPanel key={until} desk={desk} defaults={defaults} money={money} />
      {isSigning && (
        <SignOffDialog
          description={`${bank.account_name}, ${formats.day(start)} to ${formats.day(until)}`}
          facts={[
            ['Opening balance', money(toNumber(opening))],
            ['Closing balance', money(toNumber(closing))],
            ['Transactions', String(reconciled.length)],
            ...(sums.outstanding.length > 0
              ? [['Waiting for a later month', String(sums.outstanding.length)] as const]
              : []),
          ]}
          onSubmit={finalize}
          onClose={() => setIsSigning(false)}
        />
      )}
      {reopened && <ReopenReport report={reopened} onClose={() => setReopened(undefined)} />}
    </>
  )
}
