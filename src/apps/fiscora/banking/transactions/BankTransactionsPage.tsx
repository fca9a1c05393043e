import { useQuery } from '@tanstack/react-query'
import {
  ArrowLeftRight,
  Ban,
  BookCheck,
  Landmark,
  ListTree,
  Plus,
  RotateCcw,
  SearchX,
  Tags,
  Upload,
} from 'lucide-react'
import { type DragEvent, useDeferredValue, useMemo, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import type { BankRuleInput } from '#lib/banking/bankRules.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { TransferDialog } from '../accounts/TransferDialog.tsx'
import { runRulesNow } from '../rules/bankRules.ts'
import { RuleDialog } from '../rules/RuleDialog.tsx'
import { ImportStatementDialog } from '../statements/ImportStatementDialog.tsx'
import { tellFailure } from '../tellFailure.ts'
import { BulkClassifyDialog } from './BulkClassifyDialog.tsx'
import {
  type BankLine,
  bankLine,
  countLines,
  type LineFilter,
  openLineCounts,
  readSelectable,
} from './bankLines.ts'
import {
  type BulkItemResult,
  bulkClassifyTransactions,
  bulkExcludeTransactions,
  bulkPostTransactions,
  bulkResetTransactions,
} from './bankTransactions.ts'
import { NewLineDialog } from './NewLineDialog.tsx'
import { TransactionDetailDialog } from './TransactionDetailDialog.tsx'
import { TransactionList } from './TransactionList.tsx'

const views = {
  review: ['uncategorized', 'ai_suggested'],
  ready: ['categorized'],
  posted: ['posted', 'reconciled'],
  all: undefined,
} as const
type View = keyof typeof views

const liveTables = ['ledgra_bank_transactions'] as const
const everyAccount = 'all'

/** "Posted 4 · 1 couldn’t be: …" */
function tellBulk(done: string, results: readonly BulkItemResult[]) {
  const failed = results.filter(({ ok }) => !ok)
  const text = `${done} ${plural(results.length - failed.length, 'line')}`
  if (failed.length === 0) return financeToast.success(text)
  financeToast.warn(`${text} · ${failed.length} couldn’t be`, { description: failed[0]?.error })
}

export default function BankTransactionsPage() {
  const { companyId, selectedBankAccountId, setSelectedBankAccountId } = useCompanyContext()
  const { open: openPlace } = useFrame()
  const confirm = useConfirm()
  const [canEdit, canPost] = [useMay('banking.edit'), useMay('banking.post')]
  const { rows: banks, query: bankQuery } = bankAccounts.useList(companyId)
  useLiveRows(liveTables, 'company_id', companyId)
  const counts = useQuery(openLineCounts(companyId)).data
  const accountId = banks.some(({ id }) => id === selectedBankAccountId)
    ? selectedBankAccountId!
    : undefined

  const [view, setView] = useState<View>('all')
  const [search, setSearch] = useState('')
  const sought = useDeferredValue(search.trim())
  const filter = useMemo<LineFilter>(
    () => ({
      ...(accountId && { bank_account_id: accountId }),
      ...(views[view] && { statuses: [...views[view]] }),
      ...(sought && { search: sought }),
    }),
    [accountId, view, sought],
  )
  const [selected, setSelected] = useState<ReadonlyMap<string, BankLine>>(new Map())
  const [opened, setShown] = useState<BankLine>()
  const [address, setAddress] = useSearchParams()
  const named = useQuery(bankLine(companyId, address.get('line'))).data
  const shown = opened ?? named
  const closeLine = () => {
    setShown(undefined)
    if (address.has('line')) setAddress({}, { replace: true })
  }
  const [dialog, setDialog] = useState<'import' | 'line' | 'transfer' | 'classify'>()
  const [dropped, setDropped] = useState<File>()
  const [isOver, setIsOver] = useState(false)
  const [rule, setRule] = useState<BankRuleInput>()
  const accounts = useMemo(() => new Map(banks.map((bank) => [bank.id, bank])), [banks])
  const ask = (next: () => void) => {
    next()
    setSelected(new Map())
  }

  const importFile: Command = {
    id: 'bank.import',
    label: 'Import statement',
    icon: Upload,
    shortcut: 'i',
    available: canEdit,
    run: () => setDialog('import'),
  }
  const more: Command[] = [
    {
      id: 'bank.rules',
      label: 'Run rules now',
      icon: ListTree,
      available: canEdit,
      run: () => runRulesNow(companyId!).catch(tellFailure),
    },
    {
      id: 'bank.transfer',
      label: 'Transfer money',
      icon: ArrowLeftRight,
      available: canPost && banks.length > 1,
      run: () => setDialog('transfer'),
    },
    {
      id: 'bank.line',
      label: 'New line',
      icon: Plus,
      shortcut: 'n',
      available: canEdit && banks.length > 0,
      run: () => setDialog('line'),
    },
  ]
  useCommands([importFile, ...more])

  const lines = [...selected.values()]
  const bulk = (
    id: string,
    label: string,
    icon: Command['icon'],
    done: string,
    /** Nothing where somebody thought better of it. */
    run: () => Promise<BulkItemResult[] | undefined>,
    more: Partial<Command> = {},
  ): Command => ({
    id: `bank.bulk.${id}`,
    label,
    icon,
    run: async () => {
      try {
        const results = await run()
        if (!results) return
        tellBulk(done, results)
        setSelected(new Map())
      } catch (error) {
        tellFailure(error)
      }
    },
    ...more,
  })
  const selectionCommands: Command[] = [
    {
      id: 'bank.bulk.classify',
      label: 'Classify',
      icon: Tags,
      available: canEdit,
      run: () => setDialog('classify'),
    },
    bulk('post', 'Post', BookCheck, 'Posted', () => bulkPostTransactions(companyId!, lines), {
      available: canPost && lines.some(({ status }) => status === 'categorized'),
    }),
    bulk('exclude', 'Leave out', Ban, 'Left out', () => bulkExcludeTransactions(lines), {
      available: canEdit,
    }),
    bulk(
      'reset',
      'Clear',
      RotateCcw,
      'Cleared',
      async () => {
        const agreed = await confirm({
          title: `Clear ${plural(lines.length, 'line')}?`,
          description: 'Their accounts, contacts and notes are taken off.',
          confirmLabel: 'Clear',
        })
        return agreed ? bulkResetTransactions(lines) : undefined
      },
      { available: canEdit },
    ),
  ]

  const dropFile = (event: DragEvent) => {
    event.preventDefault()
    setIsOver(false)
    const [file] = event.dataTransfer.files
    if (!file || !canEdit) return
    setDropped(file)
    setDialog('import')
  }
  const close = () => {
    setDialog(undefined)
    setDropped(undefined)
  }
  const label = (text: string, statuses: readonly string[]) => {
    const count = countLines(counts, statuses, accountId)
    return count > 0 ? (
      <>
        {text}
        <span className="text-muted-foreground tabular-nums">{writeFigure(count)}</span>
      </>
    ) : (
      text
    )
  }

  if (bankQuery.data?.length === 0) {
    return (
      <EmptyState
        icon={Landmark}
        title="No bank account yet"
        description="Add the accounts that the company keeps, and bring their statements in here."
        actionLabel="Add a bank account"
        onAction={() => openPlace('bank-accounts')}
      />
    )
  }
  return (
    <section
      aria-label="Bank transactions"
      onDragOver={(event) => {
        if (!event.dataTransfer.types.includes('Files')) return
        event.preventDefault()
        setIsOver(true)
      }}
      onDragLeave={({ currentTarget, relatedTarget }) =>
        !currentTarget.contains(relatedTarget as Node | null) && setIsOver(false)
      }
      onDrop={dropFile}
      className="relative flex min-h-0 flex-1 flex-col gap-3"
    >
      <Toolbar>
        <Select
          aria-label="Bank account"
          className="w-44"
          options={[
            { value: everyAccount, label: 'All accounts' },
            ...banks.map(({ id, account_name }) => ({ value: id, label: account_name })),
          ]}
          value={accountId ?? everyAccount}
          onValueChange={(id) =>
            ask(() => setSelectedBankAccountId(id === everyAccount ? null : id))
          }
        />
        <SegmentedControl
          label="Which lines"
          options={[
            { value: 'all', label: 'All' },
            { value: 'review', label: label('To review', views.review) },
            { value: 'ready', label: label('Ready', views.ready) },
            { value: 'posted', label: 'Posted' },
          ]}
          value={view}
          onValueChange={(next) => ask(() => setView(next))}
        />
        <SearchField
          label="Search lines"
          value={search}
          onValueChange={(text) => ask(() => setSearch(text))}
        />
        <div className="ml-auto flex flex-wrap gap-2">
          <CommandMenu label="More" variant="outline" commands={more} />
          {canEdit && <CommandButton command={importFile} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <TransactionList
        companyId={companyId}
        filter={filter}
        accounts={accounts}
        selected={selected}
        onSelect={setSelected}
        onSelectAll={async () => {
          const all = await readSelectable(companyId!, filter)
          setSelected(new Map(all.map((line) => [line.id, line])))
        }}
        onOpen={setShown}
        empty={
          view !== 'all' || search ? (
            <EmptyState
              icon={SearchX}
              title={
                view === 'review' && !search ? 'Nothing left to review' : 'No lines like these'
              }
              actionLabel="Show all"
              onAction={() => {
                setView('all')
                setSearch('')
              }}
            />
          ) : (
            <EmptyState
              icon={Upload}
              title="No lines yet"
              description="Drop a statement from your online banking anywhere on this page."
              command={importFile}
            />
          )
        }
      />
      {selected.size > 0 && (
        <div className="overflow-hidden rounded-lg border">
          <SelectionBar
            count={selected.size}
            commands={selectionCommands}
            onClear={() => setSelected(new Map())}
          />
        </div>
      )}
      {isOver && canEdit && (
        <div className="pointer-events-none absolute inset-0 z-10 grid place-items-center rounded-lg border-2 border-primary border-dashed bg-primary-tint/90 font-medium text-base">
          Drop the statement to import it
        </div>
      )}
      {dialog === 'import' && (
        <ImportStatementDialog
          bankAccountId={accountId}
          file={dropped}
          onClose={close}
          onShowOpen={(id) =>
            ask(() => {
              setSelectedBankAccountId(id)
              setView('review')
              setSearch('')
            })
          }
        />
      )}
      {dialog === 'line' && <NewLineDialog bankAccountId={accountId} onClose={close} />}
      {dialog === 'transfer' && <TransferDialog fromId={accountId} onClose={close} />}
      {dialog === 'classify' && (
        <BulkClassifyDialog
          count={lines.length}
          onSubmit={async (values) => {
            tellBulk('Classified', await bulkClassifyTransactions(lines, values))
            setSelected(new Map())
          }}
          onClose={close}
        />
      )}
      {shown && (
        <TransactionDetailDialog
          key={shown.id}
          line={shown}
          onClose={closeLine}
          onMakeRule={(input) => {
            closeLine()
            setRule(input)
          }}
        />
      )}
      {rule && <RuleDialog input={rule} offersSimilar onClose={() => setRule(undefined)} />}
    </section>
  )
}
