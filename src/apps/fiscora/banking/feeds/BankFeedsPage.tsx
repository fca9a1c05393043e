import { useQuery } from '@tanstack/react-query'
import { ExternalLink, Plus, RefreshCw, Rss, Unplug } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { type FeedState, normalizeFeedStatus } from '#lib/banking/feedStatus.ts'
import { formatRelativeDue } from '#lib/banking/ruleSchedules.ts'
import { readObject, readText } from '#lib/read.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { BankAccountSelect } from '../accounts/BankAccountSelect.tsx'
import {
  bankFeeds,
  connectFeed,
  type FeedConnection,
  feedInstitutions,
  syncFeed,
} from './bankFeeds.ts'

const states: Record<FeedState, [label: string, tone: Tone]> = {
  pending: ['Waiting for permission', 'warning'],
  connected: ['Connected', 'success'],
  syncing: ['Syncing', 'primary'],
  error: ['Needs attention', 'destructive'],
  expired: ['Permission ended', 'warning'],
  disconnected: ['Disconnected', 'neutral'],
}

export default function BankFeedsPage() {
  const { companyId } = useCompanyContext()
  const confirm = useConfirm()
  const canEdit = useMay('banking.edit')
  const { rows, query } = bankFeeds.useList(companyId)
  const banks = bankAccounts.useList(companyId).rows
  const [isAdding, setIsAdding] = useState(false)
  const add: Command = {
    id: 'bank-feed.add',
    label: 'Connect a bank',
    icon: Plus,
    shortcut: 'n',
    available: canEdit && banks.length > 0,
    run: () => setIsAdding(true),
  }
  useCommands([add])
  const columns = useMemo<Column<FeedConnection>[]>(
    () => [
      {
        id: 'bank',
        header: 'Bank',
        cell: ({ institution_name, provider }) => institution_name ?? provider,
      },
      {
        id: 'account',
        header: 'Account',
        width: 200,
        cell: ({ bank_account_id }) =>
          banks.find(({ id }) => id === bank_account_id)?.account_name ?? '—',
      },
      {
        id: 'status',
        header: 'Status',
        width: 190,
        cell: ({ status, last_error }) => {
          const [label, tone] = states[normalizeFeedStatus(status)]
          const badge = <StatusBadge tone={tone}>{label}</StatusBadge>
          return last_error ? <Tooltip content={last_error}>{badge}</Tooltip> : badge
        },
      },
      {
        id: 'synced',
        header: 'Last synced',
        width: 150,
        cell: ({ last_synced_at }) => formatRelativeDue(last_synced_at),
      },
    ],
    [banks],
  )
  const commandsOf = (feed: FeedConnection): Command[] => [
    {
      id: `bank-feed.sync.${feed.id}`,
      label: 'Sync now',
      icon: RefreshCw,
      available: canEdit,
      run: () => syncFeed(feed.id),
    },
    {
      id: `bank-feed.allow.${feed.id}`,
      label: 'Give permission at the bank',
      icon: ExternalLink,
      available: canEdit && Boolean(feed.link) && normalizeFeedStatus(feed.status) === 'pending',
      run: () => void window.open(feed.link!, '_blank', 'noopener'),
    },
    {
      id: `bank-feed.remove.${feed.id}`,
      label: 'Disconnect',
      icon: Unplug,
      destructive: true,
      available: canEdit,
      run: async () => {
        const agreed = await confirm({
          title: `Disconnect ${feed.institution_name ?? 'this bank'}?`,
          description: 'The lines that it brought stay.',
          confirmLabel: 'Disconnect',
        })
        if (agreed) await bankFeeds.remove(feed.id)
      },
    },
  ]
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Connected banks send their lines each day, without a file.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Bank feeds"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        rowCommands={commandsOf}
        fill
        empty={
          <EmptyState
            icon={Rss}
            title="No bank connected"
            description="Statements can be imported at any time. With a feed they come by themselves."
            command={add}
          />
        }
      />
      {isAdding && rows && <ConnectDialog onClose={() => setIsAdding(false)} />}
    </>
  )
}

function ConnectDialog({ onClose }: { onClose: () => void }) {
  const company = useActiveCompany()
  const home = readText(readObject(company?.address).country, '')
  const [country, setCountry] = useState(home.length === 2 ? home.toUpperCase() : '')
  const [bankAccountId, setBankAccountId] = useState('')
  const [institutionId, setInstitutionId] = useState<string | null>(null)
  const isCountry = /^[A-Z]{2}$/.test(country)
  const { data, error, isFetching } = useQuery({
    queryKey: ['fiscora-feed-institutions', isCountry ? country : 'none'],
    // Any country tells whether the service is set up at all.
    queryFn: () => feedInstitutions(isCountry ? country : 'GB'),
    retry: false,
  })
  const institutions = isCountry ? (data?.institutions ?? []) : []
  const chosen = institutions.find(({ id }) => id === institutionId)
  const submit = async () => {
    if (!bankAccountId) return { account: 'Choose the account that its lines belong to.' }
    if (!chosen) return { bank: 'Choose the bank.' }
    const { link } = await connectFeed({
      bank_account_id: bankAccountId,
      institution_id: chosen.id,
      institution_name: chosen.name,
      redirect: window.location.href.startsWith('http')
        ? window.location.href
        : 'https://localhost/',
    })
    if (link) window.open(link, '_blank', 'noopener')
  }
  return (
    <FormDialog
      title="Connect a bank"
      submitLabel="Ask the bank"
      canSubmit={data?.isReady === true}
      onSubmit={submit}
      onClose={onClose}
    >
      {data?.isReady === false && (
        <Notice tone="warning" title="Bank feeds aren’t set up" className="col-span-2">
          The backend needs an account with the service that reads banks: its settings are
          BANK_FEED_SECRET_ID and BANK_FEED_SECRET_KEY. Until then, import statements as files.
        </Notice>
      )}
      {error && (
        <Notice tone="destructive" className="col-span-2">
          {error.message}
        </Notice>
      )}
      <Field label="Bank account" name="account">
        <BankAccountSelect value={bankAccountId} onValueChange={setBankAccountId} />
      </Field>
      <Field label="Country" help="Two letters, such as GB or DE.">
        <Input
          value={country}
          maxLength={2}
          onValueChange={(text) => setCountry(text.toUpperCase())}
        />
      </Field>
      <Field label="Bank" name="bank" className="col-span-2">
        <Combobox
          aria-label="Bank"
          placeholder={isFetching ? 'Loading…' : 'Choose the bank'}
          disabled={institutions.length === 0}
          options={institutions.map(({ id, name }) => ({ value: id, text: name }))}
          value={institutionId}
          onValueChange={setInstitutionId}
        />
      </Field>
    </FormDialog>
  )
}
