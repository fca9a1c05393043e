import { useQuery } from '@tanstack/react-query'
import {
  ArrowLeftRight,
  BookOpen,
  CircleSlash,
  Landmark,
  Pencil,
  Plus,
  RotateCcw,
  Scale,
  Upload,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { toNumber } from '#lib/number.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ImportStatementDialog } from '../statements/ImportStatementDialog.tsx'
import { countLines, openLineCounts } from '../transactions/bankLines.ts'
import { BankAccountDialog } from './BankAccountDialog.tsx'
import { PostOpeningDialog } from './PostOpeningDialog.tsx'
import { TransferDialog } from './TransferDialog.tsx'
import { type BankAccount, useBankAccounts } from './useBankAccounts.ts'

const open = ['uncategorized', 'ai_suggested', 'categorized']
const liveTables = ['ledgra_bank_transactions'] as const

type Shown = { kind: 'edit' | 'balance' | 'transfer' | 'import'; account?: BankAccount }

export default function BankAccountsPage() {
  const { companyId, setSelectedBankAccountId } = useCompanyContext()
  const { open: openPlace } = useFrame()
  const formats = useFinanceFormats()
  const [canEdit, canPost] = [useMay('banking.edit'), useMay('banking.post')]
  const postsEntries = useMay('accounting.post')
  const { bankAccounts, balancesByCurrency, query, setActive, updateBalance } = useBankAccounts()
  useLiveRows(liveTables, 'company_id', companyId)
  const counts = useQuery(openLineCounts(companyId)).data
  const [shown, setShown] = useState<Shown>()
  const [opened, setOpened] =
    useState<Pick<BankAccount, 'id' | 'account_id' | 'account_name' | 'currency' | 'balance'>>()
  const close = () => setShown(undefined)

  const add: Command = {
    id: 'bank-account.add',
    label: 'New bank account',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setShown({ kind: 'edit' }),
  }
  const transfer: Command = {
    id: 'bank.transfer',
    label: 'Transfer money',
    icon: ArrowLeftRight,
    available: canPost && bankAccounts.length > 1,
    run: () => setShown({ kind: 'transfer' }),
  }
  useCommands([add, transfer])

  const showLines = (id: string) => {
    setSelectedBankAccountId(id)
    openPlace('transactions')
  }
  const columns = useMemo<Column<BankAccount>[]>(
    () => [
      {
        id: 'name',
        header: 'Account',
        sort: ({ account_name }) => account_name,
        cell: ({ account_name, is_active }) => (
          <span className={is_active ? 'font-medium' : 'text-muted-foreground'}>
            {account_name}
            {!is_active && ' (closed)'}
          </span>
        ),
      },
      {
        id: 'balance',
        header: 'Balance',
        width: 140,
        align: 'right',
        sort: ({ balance }) => balance,
        cell: ({ balance, currency }) => formats.money(balance, currency),
      },
      {
        id: 'open',
        header: 'Open lines',
        width: 110,
        align: 'right',
        cell: ({ id }) => writeFigure(countLines(counts, open, id)).replace(/^0$/, '—'),
      },
      {
        id: 'bank',
        header: 'Bank',
        width: 150,
        cell: ({ institution_name }) => institution_name ?? '—',
      },
      {
        id: 'number',
        header: 'Number',
        width: 110,
        cell: ({ account_number_masked }) => account_number_masked ?? '—',
      },
      {
        id: 'ledger',
        header: 'Ledger account',
        width: 190,
        cell: ({ ledger_account_code, ledger_account_name }) =>
          [ledger_account_code, ledger_account_name].filter(Boolean).join(' ') || '—',
      },
    ],
    [formats, counts],
  )
  const commandsOf = (account: BankAccount): Command[] => [
    {
      id: `bank-account.import.${account.id}`,
      label: 'Import statement',
      icon: Upload,
      available: canEdit,
      run: () => setShown({ kind: 'import', account }),
    },
    {
      id: `bank-account.transfer.${account.id}`,
      label: 'Transfer from here',
      icon: ArrowLeftRight,
      available: transfer.available,
      run: () => setShown({ kind: 'transfer', account }),
    },
    {
      id: `bank-account.edit.${account.id}`,
      label: 'Edit',
      icon: Pencil,
      available: canEdit,
      run: () => setShown({ kind: 'edit', account }),
    },
    {
      id: `bank-account.balance.${account.id}`,
      label: 'Correct the balance',
      icon: Scale,
      available: canEdit,
      run: () => setShown({ kind: 'balance', account }),
    },
    {
      id: `bank-account.opening.${account.id}`,
      label: 'Post the opening balance',
      icon: BookOpen,
      available: postsEntries,
      run: () => setOpened(account),
    },
    {
      id: `bank-account.close.${account.id}`,
      label: account.is_active ? 'Close account' : 'Open again',
      icon: account.is_active ? CircleSlash : RotateCcw,
      available: canEdit,
      run: () => setActive(account.id, !account.is_active),
    },
  ]

  return (
    <>
      <Toolbar>
        <dl className="flex flex-wrap gap-x-6 gap-y-1">
          {balancesByCurrency.map(({ currency, balance }) => (
            <div key={currency} className="flex items-baseline gap-2">
              <dt className="text-muted-foreground text-xs">Held in {currency}</dt>
              <dd className="font-semibold text-base tabular-nums">
                {formats.money(balance, currency)}
              </dd>
            </div>
          ))}
        </dl>
        <div className="ml-auto flex flex-wrap gap-2">
          {canPost && bankAccounts.length > 1 && <CommandButton command={transfer} size="sm" />}
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Bank accounts"
        columns={columns}
        rows={query.data && bankAccounts}
        query={query}
        rowId={({ id }) => id}
        onOpen={({ id }) => showLines(id)}
        rowCommands={commandsOf}
        fill
        empty={
          <EmptyState
            icon={Landmark}
            title="No bank account yet"
            description="Add the accounts that the company keeps, then bring in their statements."
            command={add}
          />
        }
      />
      {shown?.kind === 'edit' && (
        <BankAccountDialog
          account={shown.account}
          onAdded={(added) => added.balance !== 0 && postsEntries && setOpened(added)}
          onClose={close}
        />
      )}
      {opened && <PostOpeningDialog account={opened} onClose={() => setOpened(undefined)} />}
      {shown?.kind === 'transfer' && <TransferDialog fromId={shown.account?.id} onClose={close} />}
      {shown?.kind === 'import' && (
        <ImportStatementDialog
          bankAccountId={shown.account?.id}
          onClose={close}
          onShowOpen={showLines}
        />
      )}
      {shown?.kind === 'balance' && shown.account && (
        <BalanceDialog
          account={shown.account}
          onSave={(balance) => updateBalance({ id: shown.account!.id, balance })}
          onClose={close}
        />
      )}
    </>
  )
}

interface BalanceDialogProps {
  account: BankAccount
  onSave: (balance: number) => Promise<void>
  onClose: () => void
}

function BalanceDialog({ account, onSave, onClose }: BalanceDialogProps) {
  const [text, setText] = useState(String(account.balance))
  return (
    <FormDialog
      title="Correct the balance"
      description={account.account_name}
      submitLabel="Save"
      size="sm"
      canSubmit={text !== ''}
      onSubmit={() => onSave(toNumber(text))}
      onClose={onClose}
    >
      <Field
        label="The account holds now"
        help="Lines that come in move it on from here. The ledger stays as it is."
      >
        <NumericInput
          value={text}
          currency={account.currency}
          allowNegative
          prefix={account.currency}
          onChange={setText}
        />
      </Field>
    </FormDialog>
  )
}
