import { useQuery } from '@tanstack/react-query'
import { Ban, ListTree, RotateCcw, Undo2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { BackendError } from '#core/data/errors.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { BankRuleInput } from '#lib/banking/bankRules.ts'
import { txnActionBlocker } from '#lib/banking/bankTransactions.ts'
import { suggestClassificationTemplate } from '#lib/banking/classificationTemplates.ts'
import { buildBankTxnJournalDraft } from '#lib/banking/journalDraft.ts'
import { suggestRuleFromClassification } from '#lib/banking/suggestRule.ts'
import { bookedDigits } from '#lib/currency.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { DisabledWithTooltip } from '../../access/DisabledWithTooltip.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { EntryPapers } from '../../ledger/journal/EntryPapers.tsx'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { bankAccounts, taxRates } from '../../trade/choices.ts'
import type { BankLine } from './bankLines.ts'
import {
  classifyTransaction,
  excludeTransaction,
  postTransaction,
  recognisedLine,
  resetTransaction,
  takeBackTransaction,
} from './bankTransactions.ts'
import { type Classification, ClassifyFields } from './ClassifyFields.tsx'
import { LineStatus } from './lineStatus.tsx'
import { PostingFailure } from './PostingFailure.tsx'
import { PostingPreviewLine } from './PostingPreviewLine.tsx'
import { RecognisedText } from './RecognisedText.tsx'

interface TransactionDetailDialogProps {
  line: BankLine
  onClose: () => void
  onMakeRule: (rule: BankRuleInput) => void
}

const storedOf = (line: BankLine): Classification => ({
  contra_account_id: line.contra_account_id ?? '',
  contact_id: line.contact_id ?? '',
  tax_rate_id: line.tax_rate_id ?? '',
  notes: line.classification_notes ?? '',
})

const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="min-w-0">
    <dt className="text-muted-foreground text-xs">{label}</dt>
    <dd className="truncate">{children}</dd>
  </div>
)

/** One line: what the bank says, what it is posted to, and everything that can be done with it. */
export function TransactionDetailDialog({
  line: opened,
  onClose,
  onMakeRule,
}: TransactionDetailDialogProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const [canEdit, canPost] = [useMay('banking.edit'), useMay('banking.post')]
  const chart = accounts.useList(companyId).rows
  const { data: rates = [] } = useQuery(taxRates.list(companyId))
  const bank = bankAccounts.useList(companyId).rows.find(({ id }) => id === opened.bank_account_id)
  // Classified and then refused by the ledger, the line stands differently than when it was opened.
  const [line, setLine] = useState(opened)
  const [values, setValues] = useState(() => storedOf(line))
  const [busy, setBusy] = useState<string>()
  const [failure, setFailure] = useState<unknown>()
  const edit = (change: Partial<Classification>) => setValues((now) => ({ ...now, ...change }))

  const stored = storedOf(line)
  const isChanged = (Object.keys(stored) as (keyof Classification)[]).some(
    (key) => stored[key] !== values[key],
  )
  const isInBooks = line.journal_entry_id !== null
  const blocked = (action: Parameters<typeof txnActionBlocker>[0]) =>
    txnActionBlocker(action, { ...line, contra_account_id: values.contra_account_id || null })
  // Classified in the same step, a line that was left out comes back into the books.
  const postBlocker = isChanged && line.status === 'excluded' ? undefined : blocked('post')
  const takeBackBlocker = line.is_reconciled
    ? 'Reconciled — unreconcile first'
    : line.is_taken_back
      ? 'Its posting was taken back already.'
      : line.from_books && !line.transfer_id
        ? 'It came with a posting. Take that back where it was recorded.'
        : undefined
  const isUndecided = !values.contra_account_id && !isInBooks
  const recognised = useQuery(recognisedLine(line.id, isUndecided)).data
  const suggestion =
    isUndecided && recognised === null ? suggestClassificationTemplate(line, chart) : undefined
  const suggested = chart.find(({ id }) => id === suggestion?.accountId)

  // As the form shows it: a contact that was taken off has paid none of these invoices.
  const txn = {
    ...line,
    contra_account_id: values.contra_account_id || null,
    contact_id: values.contact_id || null,
    tax_rate_id: values.tax_rate_id || null,
    classification_notes: values.notes || null,
  }
  const preview = () => {
    if (!bank || !values.contra_account_id || isInBooks) return undefined
    try {
      return buildBankTxnJournalDraft({
        txn,
        bank_ledger_account_id: bank.account_id,
        currency: bank.currency,
        digits: bookedDigits(bank.currency),
        tax_rate: rates.find(({ id }) => id === values.tax_rate_id),
      }).lines
    } catch (error) {
      return (error as Error).message
    }
  }
  const draft = preview()
  const nameOf = (id: string) => {
    const account = chart.find((each) => each.id === id)
    return account ? [account.code, account.name].filter(Boolean).join(' ') : '—'
  }

  const classify = async () => {
    const chosen = {
      contra_account_id: values.contra_account_id,
      contact_id: values.contact_id || null,
      tax_rate_id: values.tax_rate_id || null,
    }
    await classifyTransaction(line, { ...chosen, notes: values.notes, source: 'manual' })
    const classification_notes = values.notes.trim() || null
    setLine({ ...line, ...chosen, classification_notes, rule: null, status: 'categorized' })
  }
  /** Closes once it is done; what fails is said here and leaves everything as it was typed. */
  const act = (name: string, work: () => Promise<unknown>) => async () => {
    if (busy) return
    setBusy(name)
    setFailure(undefined)
    try {
      if ((await work()) !== false) onClose()
    } catch (error) {
      if (error instanceof BackendError) error.isShown = true
      setFailure(error)
    } finally {
      setBusy(undefined)
    }
  }
  const saveAndPost = (keepsCredit = false) =>
    act('post', async () => {
      if (values.contra_account_id && isChanged) await classify()
      await postTransaction(companyId!, txn, keepsCredit)
    })
  const proposal = suggestRuleFromClassification(line, values)
  const makeRule = () => {
    if (!proposal) return
    onMakeRule({
      ...proposal,
      priority: 100,
      is_active: true,
      auto_create_journal: false,
      description: null,
    })
  }
  const takeBack = act('back', async () => {
    const agreed = await confirm({
      title: line.is_matched ? 'Part this line from its posting?' : 'Take this line back?',
      description: line.is_matched
        ? 'Both stand by themselves again. Nothing changes in the ledger.'
        : line.transfer_id
          ? 'The transfer is reversed, and the lines at both banks are open again.'
          : 'Its entry is reversed, and invoices or bills that it paid are open again.',
      confirmLabel: line.is_matched ? 'Part them' : 'Take back',
    })
    return agreed ? takeBackTransaction(line.id) : false
  })

  /** A button, or why there is nothing to press. */
  const action = (
    name: string,
    label: string,
    Icon: typeof Ban,
    blocker: string | undefined,
    run: () => unknown,
  ) => {
    const button = (
      <Button variant="ghost" size="sm" busy={busy === name} onClick={run}>
        <Icon aria-hidden />
        {label}
      </Button>
    )
    return blocker ? <DisabledWithTooltip tooltip={blocker}>{button}</DisabledWithTooltip> : button
  }

  return (
    <Dialog open onOpenChange={onClose} title={line.description || 'Bank line'} size="lg">
      <DialogBody data-dirty={isChanged ? '' : undefined}>
        <dl className="grid grid-cols-4 max-sm:grid-cols-2 gap-4 rounded-lg border bg-muted/50 px-3 py-2.5">
          <Fact label={line.txn_type === 'credit' ? 'Money in' : 'Money out'}>
            <span className="font-semibold tabular-nums">
              {formats.money(line.amount, bank?.currency)}
            </span>
          </Fact>
          <Fact label="Date">{formats.day(line.date)}</Fact>
          <Fact label="Bank account">{bank?.account_name ?? '—'}</Fact>
          <Fact label="Status">
            <LineStatus status={line.status} />
          </Fact>
          {line.reference && <Fact label="Reference">{line.reference}</Fact>}
          {line.category && <Fact label="Category">{line.category}</Fact>}
        </dl>
        {line.rule && (
          <Notice title={`The rule “${line.rule.name ?? '(deleted rule)'}” decided this`}>
            {line.rule.reason && `Because ${line.rule.reason}.`}
          </Notice>
        )}
        {line.is_matched && (
          <Notice tone="success" title="Matched with the books">
            A posting told of this movement already, so it isn’t posted again.
          </Notice>
        )}
        {isInBooks ? (
          <dl className="grid grid-cols-2 gap-4">
            {line.contra_account_id && (
              <Fact label="Posted to">{nameOf(line.contra_account_id)}</Fact>
            )}
            <Fact label="Journal entry">
              <PostedEntryLink id={line.journal_entry_id!}>Open the entry</PostedEntryLink>
            </Fact>
            <EntryPapers entryId={line.journal_entry_id!}>
              {(links) => <Fact label="For">{links}</Fact>}
            </EntryPapers>
            {line.classification_notes && <Fact label="Notes">{line.classification_notes}</Fact>}
          </dl>
        ) : (
          <fieldset disabled={!canEdit} className="grid grid-cols-2 items-start gap-4">
            <ClassifyFields
              values={values}
              onChange={edit}
              without={bank ? [bank.account_id] : undefined}
            />
          </fieldset>
        )}
        {isUndecided && recognised?.account_id && canEdit && (
          <Notice
            actions={
              <Button
                size="sm"
                variant="outline"
                onClick={() =>
                  edit({
                    contra_account_id: recognised.account_id!,
                    ...(recognised.kind !== 'transfer' && { contact_id: recognised.contact_id }),
                  })
                }
              >
                Use it
              </Button>
            }
          >
            <RecognisedText recognised={recognised} amount={line.amount} />
          </Notice>
        )}
        {suggestion && suggested && canEdit && (
          <Notice
            actions={
              <Button
                size="sm"
                variant="outline"
                onClick={() =>
                  edit({
                    contra_account_id: suggestion.accountId,
                    notes: values.notes || suggestion.memo,
                  })
                }
              >
                Use it
              </Button>
            }
          >
            This looks like <span className="font-medium">{suggested.name}</span>.
          </Notice>
        )}
        {typeof draft === 'string' ? (
          <Notice tone="warning">{draft}</Notice>
        ) : (
          draft && (
            <section aria-label="What is posted" className="rounded-lg border">
              <div className="grid grid-cols-[minmax(0,1fr)_7rem_7rem] gap-3 border-b px-3 py-1.5 text-muted-foreground text-xs">
                <span>Account</span>
                <span className="text-right">Debit</span>
                <span className="text-right">Credit</span>
              </div>
              {draft.map((entry, i) => (
                <PostingPreviewLine
                  // biome-ignore lint/suspicious/noArrayIndexKey: the lines have no other name.
                  key={i}
                  label={nameOf(entry.account_id)}
                  debit={entry.debit}
                  credit={entry.credit}
                  currency={entry.currency}
                />
              ))}
            </section>
          )
        )}
        <PostingFailure error={failure} onKeepCredit={saveAndPost(true)} />
      </DialogBody>
      <DialogFooter className="flex-wrap">
        <div className="-ml-2 mr-auto flex items-center">
          {canEdit &&
            !isInBooks &&
            action(
              'rule',
              'Make a rule',
              ListTree,
              proposal
                ? undefined
                : values.contra_account_id
                  ? 'No word of its description tells it from other lines'
                  : 'Pick an account first',
              makeRule,
            )}
          {canEdit &&
            !isInBooks &&
            line.status !== 'excluded' &&
            action(
              'exclude',
              'Leave out',
              Ban,
              blocked('exclude'),
              act('exclude', () => excludeTransaction(line, values.notes)),
            )}
          {canEdit &&
            !isInBooks &&
            line.status !== 'uncategorized' &&
            action(
              'reset',
              'Clear',
              RotateCcw,
              blocked('reset'),
              act('reset', () => resetTransaction(line)),
            )}
          {canPost &&
            isInBooks &&
            action(
              'back',
              line.is_matched ? 'Part from the books' : 'Take back',
              Undo2,
              takeBackBlocker,
              takeBack,
            )}
        </div>
        {canEdit && !isInBooks && (
          <Button
            variant="outline"
            busy={busy === 'save'}
            disabled={!isChanged || !values.contra_account_id}
            onClick={act('save', classify)}
          >
            Save
          </Button>
        )}
        {canPost &&
          !isInBooks &&
          (postBlocker ? (
            <DisabledWithTooltip tooltip={postBlocker}>
              <Button>Save and post</Button>
            </DisabledWithTooltip>
          ) : (
            <Button busy={busy === 'post'} onClick={saveAndPost()}>
              {isChanged ? 'Save and post' : 'Post'}
            </Button>
          ))}
        {isInBooks && <Button onClick={onClose}>Done</Button>}
      </DialogFooter>
    </Dialog>
  )
}
