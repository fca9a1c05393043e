import { useQuery } from '@tanstack/react-query'
import { Eye, ListTree, Play, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { type BankRule, describeCondition, readBankRule } from '#lib/banking/bankRules.ts'
import type { RulePreview } from '#lib/banking/rulePreview.ts'
import { formatLastApplied } from '#lib/banking/ruleSchedules.ts'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { NoRows } from '../../kit/NoRows.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { tellFailure } from '../tellFailure.ts'
import { bankRuleStats, bankRules, previewRulesNow, runRulesNow, toggleRule } from './bankRules.ts'
import { RuleDialog } from './RuleDialog.tsx'
import { RulePreviewDialog } from './RulePreviewDialog.tsx'

export default function BankRulesPage() {
  const { companyId } = useCompanyContext()
  const confirm = useConfirm()
  const canEdit = useMay('banking.edit')
  const { rows, query } = bankRules.useList(companyId)
  const chart = accounts.useList(companyId).rows
  const banks = bankAccounts.useList(companyId).rows
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<BankRule | 'new'>()
  const [preview, setPreview] = useState<RulePreview>()
  const rules = useMemo(() => rows.map(readBankRule), [rows])
  const stats = useQuery(
    bankRuleStats(
      companyId,
      rules.map(({ id }) => id),
    ),
  ).data

  const add: Command = {
    id: 'bank-rule.add',
    label: 'New rule',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited('new'),
  }
  const look: Command = {
    id: 'bank-rule.preview',
    label: 'Preview',
    icon: Eye,
    available: rules.length > 0,
    run: async () => {
      try {
        setPreview(await previewRulesNow(companyId!))
      } catch (error) {
        tellFailure(error)
      }
    },
  }
  const run: Command = {
    id: 'bank.rules',
    label: 'Run rules now',
    icon: Play,
    available: canEdit && rules.some(({ is_active }) => is_active),
    run: () => runRulesNow(companyId!).catch(tellFailure),
  }
  useCommands([add, look, run])

  const columns = useMemo<Column<BankRule>[]>(() => {
    const bankName = (id: string) => banks.find((bank) => bank.id === id)?.account_name
    return [
      {
        id: 'name',
        header: 'Rule',
        width: 140,
        sort: ({ name }) => name,
        cell: ({ name, is_active }) => (
          <span className={is_active ? 'font-medium' : 'text-muted-foreground'}>{name}</span>
        ),
      },
      {
        id: 'conditions',
        header: 'When',
        width: 300,
        cell: ({ conditions, bank_account_id }) =>
          [
            ...conditions.map((condition) => describeCondition(condition, bankName)),
            ...(bank_account_id ? [`at ${bankName(bank_account_id)}`] : []),
          ].join(' and '),
      },
      {
        id: 'account',
        header: 'Posts to',
        width: 190,
        cell: ({ actions, auto_create_journal }) => (
          <span className="flex items-center gap-1.5">
            <span className="truncate">
              {chart.find(({ id }) => id === actions.contra_account_id)?.name ?? '—'}
            </span>
            {auto_create_journal && <Badge tone="primary">by itself</Badge>}
          </span>
        ),
      },
      {
        id: 'priority',
        header: 'Priority',
        width: 95,
        align: 'right',
        sort: ({ priority }) => priority,
        cell: ({ priority }) => priority,
      },
      {
        id: 'applied',
        header: 'Applied',
        width: 150,
        sort: ({ id }) => stats?.get(id)?.applied_count ?? 0,
        cell: ({ id }) => {
          const stat = stats?.get(id)
          const last = formatLastApplied(stat?.last_applied_at)
          return stat ? `${stat.applied_count}×, ${last}` : last
        },
      },
      {
        id: 'active',
        header: 'Active',
        width: 70,
        cell: ({ id, name, is_active }) => (
          <Switch
            aria-label={`${name} is active`}
            checked={is_active}
            disabled={!canEdit}
            onClick={(event) => event.stopPropagation()}
            onCheckedChange={(on) => void toggleRule(id, on)}
          />
        ),
      },
    ]
  }, [banks, chart, stats, canEdit])

  const remove = (rule: BankRule): Command => ({
    id: `bank-rule.remove.${rule.id}`,
    label: 'Delete',
    icon: Trash2,
    destructive: true,
    available: canEdit,
    run: async () => {
      const agreed = await confirm({
        title: `Delete “${rule.name}”?`,
        description: 'What it classified stays as it is.',
        confirmLabel: 'Delete rule',
      })
      if (agreed) await bankRules.remove(rule.id)
    },
  })

  return (
    <>
      <Toolbar>
        <SearchField label="Search rules" value={search} onValueChange={setSearch} />
        <div className="ml-auto flex flex-wrap gap-2">
          <CommandButton command={look} size="sm" />
          {canEdit && <CommandButton command={run} size="sm" />}
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Bank rules"
        columns={columns}
        rows={query.data && rules.filter(({ name }) => matchesSearch(search, [name]))}
        query={query}
        rowId={({ id }) => id}
        onOpen={canEdit ? setEdited : undefined}
        rowCommands={(rule) => [remove(rule)]}
        fill
        empty={
          <NoRows
            icon={ListTree}
            name="rules"
            isFiltered={search !== ''}
            description="A rule knows a line by what the bank says, and posts it to the same account each time."
            command={add}
          />
        }
      />
      {edited && (
        <RuleDialog
          rule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {preview && (
        <RulePreviewDialog
          preview={preview}
          onRun={canEdit ? run.run : undefined}
          onClose={() => setPreview(undefined)}
        />
      )}
    </>
  )
}
