import { Building2, ChartColumn, Columns3, FileSpreadsheet, LayoutGrid, Rows3 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { DropdownMenu, MenuCheckItem } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure, QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { shortCurrencyValue } from '#lib/money.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { regionFormatters } from '../../frame/format/useRegionFormatters.ts'
import { PortfolioCharts } from './PortfolioCharts.tsx'
import { PortfolioCompanyCard } from './PortfolioCompanyCard.tsx'
import { PortfolioTable } from './PortfolioTable.tsx'
import { PortfolioTotals } from './PortfolioTotals.tsx'
import { buildPortfolioCsv } from './portfolioCsv.ts'
import {
  type PortfolioPrefs,
  type PortfolioSortKey,
  portfolioColumns,
  readPortfolioPrefs,
  sortPortfolio,
  writePortfolioPrefs,
} from './portfolioPrefs.ts'
import { summarizePortfolio } from './portfolioStats.ts'
import { type PortfolioScope, usePortfolioCompanies } from './usePortfolioCompanies.ts'
import { usePortfolioStats } from './usePortfolioStats.ts'

/** The workspace's companies side by side. */
export default function PortfolioDashboard() {
  return (
    <QueryView
      query={usePortfolioCompanies()}
      failure="The companies could not be loaded."
      loading={<Skeleton className="h-32 rounded-lg" />}
      isEmpty={({ companies }) => companies.length === 0}
      empty={
        <EmptyState
          icon={Building2}
          title="No company to compare"
          description="The companies that you see in full stand here side by side."
        />
      }
    >
      {(scope) => <Portfolio {...scope} />}
    </QueryView>
  )
}

const sortOptions = [{ key: 'name' as const, label: 'Name' }, ...portfolioColumns].map(
  ({ key, label }) => ({ value: key, label }),
)

/** Of names people look for the first, of figures for the largest. */
const firstDirection = (key: PortfolioSortKey) =>
  key === 'name' || key === 'jurisdiction' ? 'asc' : 'desc'

function Portfolio({ companies, currencyOf }: PortfolioScope) {
  const { companyId, selectCompany, settings, format } = useEquity()
  const { stats, error, refetch } = usePortfolioStats(companies)
  const [prefs, setPrefs] = useState(readPortfolioPrefs)
  const change = (changed: Partial<PortfolioPrefs>) => {
    const next = { ...prefs, ...changed }
    setPrefs(next)
    writePortfolioPrefs(next)
  }

  const sorted = useMemo(
    () => sortPortfolio(companies, stats, prefs.sort),
    [companies, stats, prefs.sort],
  )
  const summary = useMemo(
    () => summarizePortfolio(companies, stats, currencyOf),
    [companies, stats, currencyOf],
  )

  const exportCsv: Command = {
    id: 'portfolio.export',
    label: 'Export CSV',
    icon: FileSpreadsheet,
    available: stats.size > 0,
    run: () => {
      saveTextFile(`portfolio-${localToday()}.csv`, buildPortfolioCsv(sorted, stats, currencyOf))
      toast.success('Portfolio exported')
    },
  }
  useCommands([exportCsv])

  if (error && stats.size === 0) {
    return <LoadFailure title="The figures could not be loaded." error={error} onRetry={refetch} />
  }

  const shorten = (amount: number, currency: string) =>
    shortCurrencyValue(amount, currency, {
      locale: settings.locale,
      numberSystem: format.profile.numberSystem,
    })
  /** In each company's own currency, with the full amount one hover away. */
  const moneyOf = (id: string) => {
    const currency = currencyOf(id)
    const { formatCurrency } = regionFormatters({ ...settings, currency })
    return (amount: number) => (
      <span title={formatCurrency(amount)}>{shorten(amount, currency)}</span>
    )
  }
  const open = (id: string) => selectCompany(id, 'cap_table')
  const sortBy = (key: PortfolioSortKey) => {
    const other = prefs.sort.dir === 'asc' ? 'desc' : 'asc'
    change({ sort: { key, dir: prefs.sort.key === key ? other : firstDirection(key) } })
  }

  return (
    <>
      {stats.size > 0 ? (
        <PortfolioTotals summary={summary} companyCount={companies.length} shorten={shorten} />
      ) : (
        <Skeleton className="h-30 shrink-0 rounded-lg" />
      )}
      <Toolbar>
        <SegmentedControl
          label="View"
          options={[
            { value: 'cards', label: <LayoutGrid aria-hidden />, name: 'Cards' },
            { value: 'table', label: <Rows3 aria-hidden />, name: 'Table' },
          ]}
          value={prefs.view}
          onValueChange={(view) => change({ view })}
        />
        {prefs.view === 'cards' ? (
          <Select
            aria-label="Sort by"
            className="w-40"
            options={sortOptions}
            value={prefs.sort.key}
            onValueChange={(key) => change({ sort: { key, dir: firstDirection(key) } })}
          />
        ) : (
          <DropdownMenu
            trigger={
              <Button variant="outline">
                <Columns3 aria-hidden />
                Columns
              </Button>
            }
          >
            {portfolioColumns.map(({ key, label }) => (
              <MenuCheckItem
                key={key}
                checked={prefs.columns.includes(key)}
                onCheckedChange={(shown) => {
                  const others = prefs.columns.filter((column) => column !== key)
                  change({ columns: shown ? [...others, key] : others })
                }}
              >
                {label}
              </MenuCheckItem>
            ))}
          </DropdownMenu>
        )}
        <Button
          variant="ghost"
          size="sm"
          className="ml-auto"
          aria-pressed={prefs.showCharts}
          onClick={() => change({ showCharts: !prefs.showCharts })}
        >
          <ChartColumn aria-hidden />
          {prefs.showCharts ? 'Hide charts' : 'Show charts'}
        </Button>
        <CommandButton command={exportCsv} variant="ghost" size="sm" />
      </Toolbar>
      {prefs.view === 'table' ? (
        <PortfolioTable
          companies={sorted}
          stats={stats}
          prefs={prefs}
          activeId={companyId}
          onSort={sortBy}
          onSelect={open}
          moneyOf={moneyOf}
          formatNumber={format.formatNumber}
        />
      ) : (
        <div className="grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] gap-3">
          {sorted.map((company) => (
            <PortfolioCompanyCard
              key={company.id}
              company={company}
              stats={stats.get(company.id)}
              isActive={company.id === companyId}
              onSelect={open}
              formatCurrency={moneyOf(company.id)}
            />
          ))}
        </div>
      )}
      {prefs.showCharts && (
        <PortfolioCharts
          companies={companies}
          stats={stats}
          currencyOf={currencyOf}
          shorten={shorten}
        />
      )}
    </>
  )
}
