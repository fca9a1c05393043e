import { Calculator, Download, FileDown, FileSignature, Pencil, Plus, ScanText } from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { localToday } from '#lib/day.ts'
import { isOutstanding } from '#lib/equity/conversion.ts'
import { numberText, toNumber } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { archiveCommand, deleteCommand } from '../parts/recordCommands.ts'
import { useCapTable } from '../parts/useCapTable.ts'
import { useFigures } from '../parts/useFigures.ts'
import { writeTotals } from '../parts/writeTotals.ts'
import { useRounds } from '../records/rounds.ts'
import { type SafeInstrument, useSafes } from '../records/safes.ts'
import { exportRegisterCsv, exportRegisterPdf } from './exportRegister.ts'
import { savePreset } from './presets/savePreset.ts'
import { RoundSimulation } from './RoundSimulation.tsx'
import { registerRow, sortByCode } from './registerRows.ts'
import { SafeDialog } from './SafeDialog.tsx'
import { useSafeColumns } from './safeColumns.tsx'
import { instrumentLabel } from './safeWords.ts'
import { simulateRound } from './simulateRound.ts'

const UploadSafeDialog = lazyView(async () => ({
  default: (await import('../intake/extraction/UploadSafeDialog.tsx')).UploadSafeDialog,
}))

/** The SAFEs and notes of the company, and what each turns into. */
export default function SafeRegister() {
  const { company, companyId, canEdit, settings, format } = useEquity()
  const { formatPrice } = useFigures()
  const fixed = useFixed()
  const { safes, allSafes, query, archiveSAFE, restoreSAFE, deleteSAFE } = useSafes(companyId)
  const rounds = useRounds(companyId).rounds.filter((round) => !round.archived_at)
  const { data: capital } = useCapTable()
  const columns = useSafeColumns(allSafes)
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<SafeInstrument | 'new'>()
  const [reading, setReading] = useState(false)
  const [simulating, setSimulating] = useState(false)
  const [typedPreMoney, setPreMoney] = useState<string>()

  // What the next round is talked about at, or what the last one ended with, or the highest cap.
  const caps = safes.filter(isOutstanding).map((safe) => safe.valuation_cap ?? 0)
  const expected =
    rounds.find(({ status, pre_money_valuation: pre }) => status !== 'closed' && pre > 0)
      ?.pre_money_valuation ??
    rounds.find(({ status, post_money_valuation: post }) => status === 'closed' && post > 0)
      ?.post_money_valuation ??
    Math.max(0, ...caps)
  const preMoney = typedPreMoney ?? numberText(expected || null)
  const totalShares = capital?.table.fullyDilutedShares ?? 0
  const simulation = useMemo(
    () =>
      simulateRound(safes, { simPreMoney: toNumber(preMoney), totalShares, asOf: localToday() }),
    [safes, preMoney, totalShares],
  )

  const add: Command = {
    id: 'safe.add',
    label: 'Add SAFE or note',
    icon: Plus,
    group: 'Instruments',
    available: canEdit,
    run: () => setEdited('new'),
  }
  const simulate: Command = {
    id: 'safe.simulate',
    label: 'Simulate a round',
    icon: Calculator,
    group: 'Instruments',
    run: () => setSimulating(true),
  }
  const exportCsv: Command = {
    id: 'safe.export.csv',
    label: 'Export SAFEs as CSV',
    icon: FileDown,
    group: 'Instruments',
    run: () => exportRegisterCsv(safes, company.name, settings.currency),
  }
  const exportPdf: Command = {
    id: 'safe.export.pdf',
    label: 'Export SAFEs as PDF',
    icon: FileDown,
    group: 'Instruments',
    run: () => {
      const outstanding = safes.filter(isOutstanding)
      const amounts = outstanding.map(({ investment_amount: amount, currency }) => ({
        amount,
        currency,
      }))
      return exportRegisterPdf({
        safes,
        outstanding,
        simulation: outstanding.length > 0 ? simulation : undefined,
        companyName: company.name,
        companyCurrency: settings.currency,
        today: localToday(),
        totals: writeTotals(amounts, format.formatCurrency),
        formatPrice,
        fixed,
        ...format,
      })
    },
  }
  const read: Command = {
    id: 'safe.read',
    label: 'Read from documents',
    icon: ScanText,
    group: 'Instruments',
    available: canEdit,
    run: () => setReading(true),
  }
  useCommands([add, read, simulate, exportCsv, exportPdf])

  const commandsOf = (safe: SafeInstrument): Command[] => [
    {
      id: `safe.edit.${safe.id}`,
      label: 'Edit instrument',
      icon: Pencil,
      available: canEdit && !safe.archived_at,
      run: () => setEdited(safe),
    },
    {
      id: `safe.preset.${safe.id}`,
      label: 'Save terms as a preset',
      icon: FileDown,
      run: () => savePreset(safe),
    },
    archiveCommand({
      kind: 'safe',
      record: safe,
      noun: 'instrument',
      available: canEdit,
      archive: archiveSAFE,
      restore: restoreSAFE,
    }),
    deleteCommand({
      id: `safe.delete.${safe.id}`,
      label:
        safe.status === 'converted'
          ? 'Converted SAFEs are part of your cap table history'
          : 'Delete permanently',
      available: canEdit && safe.status !== 'converted',
      title: `Delete the ${instrumentLabel(safe)} of ${safe.investor_name}?`,
      remove: () => deleteSAFE(safe.id),
    }),
  ]

  const rows = useMemo(
    () =>
      query.data
        ?.filter((safe) => matchesSearch(search, [safe.investor_name]))
        .map((safe) => registerRow(safe, settings.currency)),
    [query.data, search, settings.currency],
  )

  return (
    <>
      <Toolbar>
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <CommandButton command={simulate} size="sm" />
          <DropdownMenu
            align="end"
            trigger={
              <Button variant="outline" size="sm">
                <Download aria-hidden />
                Export
              </Button>
            }
          >
            <CommandItem command={exportCsv} />
            <CommandItem command={exportPdf} />
          </DropdownMenu>
          {canEdit && (
            <>
              <CommandButton command={read} size="sm" />
              <CommandButton command={add} variant="default" size="sm" />
            </>
          )}
        </div>
      </Toolbar>
      <DataTable
        label="SAFEs and notes"
        columns={columns}
        rows={rows}
        query={query}
        rowId={({ safe }) => safe.id}
        sortRows={sortByCode}
        onOpen={({ safe }) => canEdit && !safe.archived_at && setEdited(safe)}
        rowCommands={canEdit ? ({ safe }) => commandsOf(safe) : undefined}
        fill
        empty={
          allSafes.length > 0 ? (
            <EmptyState icon={FileSignature} title="No investor of this name" />
          ) : (
            <EmptyState
              icon={FileSignature}
              title="No SAFEs or notes yet"
              description="Money that becomes shares in a later round will be listed here."
              {...(canEdit && {
                actionLabel: 'Add SAFE or note',
                onAction: () => setEdited('new'),
                secondaryAction: {
                  label: 'Read from documents',
                  onClick: () => setReading(true),
                },
              })}
            />
          )
        }
      />
      {simulating && (
        <RoundSimulation
          safes={safes}
          preMoney={preMoney}
          onPreMoneyChange={setPreMoney}
          simulation={simulation}
          onClose={() => setSimulating(false)}
        />
      )}
      {reading && (
        <Suspense>
          <UploadSafeDialog onClose={() => setReading(false)} />
        </Suspense>
      )}
      {edited && (
        <SafeDialog
          safe={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
