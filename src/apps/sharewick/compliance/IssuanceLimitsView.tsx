import { ChartNoAxesColumn, Download } from 'lucide-react'
import { useMemo } from 'react'
import { saveTableFile } from '#core/files/saveTextFile.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import {
  computeIssuanceWindow,
  type IssuanceContributor,
  type IssuanceWindow,
  issuanceProfileFor,
  projectIssuanceBurn,
} from '#lib/grants/issuance.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { GrantHolder } from '../parts/GrantHolder.tsx'
import { useColumns } from '../parts/useColumns.ts'
import { useFigures } from '../parts/useFigures.ts'
import { type OptionGrant, useGrants } from '../records/grants.ts'
import { issuanceCsv } from './issuanceCsv.ts'

type Contributor = IssuanceContributor<OptionGrant>

const statuses: Record<IssuanceWindow['status'], { label: string; tone: Tone; color?: string }> = {
  ok: { label: 'Within limits', tone: 'success' },
  tracking: { label: 'No limit reached', tone: 'success' },
  review: { label: 'Review now', tone: 'warning', color: 'var(--warning)' },
  crossed: { label: 'Limit crossed', tone: 'destructive', color: 'var(--destructive)' },
}

/** The value issued to people in the last twelve months, against the region's limits. */
export default function IssuanceLimitsView() {
  const { company, companyId, settings, format } = useEquity()
  const { shortenMoney } = useFigures()
  const { count, money, price, day } = useColumns()
  const { query } = useGrants(companyId)
  const { region, currency } = settings
  const today = localToday()

  const window = useMemo(() => {
    const grants = query.data?.filter((grant) => !grant.archived_at)
    return grants && computeIssuanceWindow(grants, issuanceProfileFor(region, currency), today)
  }, [query.data, region, currency, today])
  const burn = window && projectIssuanceBurn(window)
  const profile = issuanceProfileFor(region, currency)
  const status = window && statuses[window.status]

  const exportIssuanceActivityCsv: Command = {
    id: 'issuance.export',
    label: 'Export report',
    icon: Download,
    group: 'Compliance',
    available: Boolean(window?.contributors.length),
    run: () => {
      if (!window) return
      const name = `${company.name.replace(/\s+/g, '_')}_issuance_activity_${today}.csv`
      saveTableFile(name, issuanceCsv(company.name, window, format.formatDate))
      toast.success('Issuance activity report exported')
    },
  }
  useCommands([exportIssuanceActivityCsv])

  const columns: Column<Contributor>[] = [
    {
      id: 'holder',
      header: 'Holder',
      sort: ({ grant }) => grant.recipient_name,
      cell: GrantHolder,
    },
    day('date', 'Granted', 100, ({ grant }) => grant.grant_date),
    count('shares', 'Shares', 90, ({ grant }) => grant.shares_granted),
    price('price', 'Per share', 105, ({ perShareValue }) => perShareValue),
    money('value', 'Value', 130, ({ totalValue }) => totalValue),
    {
      id: 'window',
      header: '12 months',
      width: 110,
      sort: ({ inWindow }) => Number(inWindow),
      cell: ({ inWindow }) =>
        inWindow ? 'Counted' : <span className="text-muted-foreground">Earlier</span>,
    },
  ]

  const threshold = (
    label: string,
    amount: number | undefined,
    left: number | undefined,
    daysLeft: number | undefined,
  ) =>
    amount !== undefined && (
      <Figure
        label={label}
        value={left === undefined ? '—' : left === 0 ? 'Reached' : `${shortenMoney(left)} left`}
        exact={left === undefined ? undefined : format.formatCurrency(left)}
        detail={
          left && daysLeft !== undefined
            ? `${format.formatNumber(daysLeft)} days to ${shortenMoney(amount)}`
            : `of ${shortenMoney(amount)}`
        }
      />
    )
  const limit = profile.planningMarker ?? profile.reviewPoint

  return (
    <>
      <Toolbar className="flex-nowrap items-start">
        <div className="min-w-0 flex-1">
          <p className="flex items-center gap-3">
            <span className="font-medium">{profile.label}</span>
            {status && <StatusBadge tone={status.tone}>{status.label}</StatusBadge>}
          </p>
          <p className="max-w-3xl text-muted-foreground text-xs">
            {profile.note} {profile.reference}, as of {format.formatDate(profile.asOf)}.
          </p>
        </div>
        <CommandButton command={exportIssuanceActivityCsv} variant="ghost" size="sm" />
      </Toolbar>
      <FigureRow>
        <Figure
          label="Issued in the last 12 months"
          value={window ? format.formatCurrency(window.totalValue) : '—'}
          detail={
            limit !== undefined && (
              <Bar
                fraction={(window?.totalValue ?? 0) / limit}
                color={status?.color}
                className="mt-1.5"
              />
            )
          }
        />
        {threshold(
          'Review point',
          profile.reviewPoint,
          burn?.toReviewPoint,
          burn?.daysUntilReviewAtCurrentBurn,
        )}
        {threshold(
          'Planning marker',
          profile.planningMarker,
          burn?.toPlanningMarker,
          burn?.daysUntilMarkerAtCurrentBurn,
        )}
        <Figure
          label="Monthly pace"
          value={burn ? format.formatCurrency(burn.monthlyBurnLast90Days) : '—'}
          detail="Over the last 90 days"
        />
      </FigureRow>
      <DataTable
        label="Issued grants"
        columns={columns}
        rows={window?.contributors}
        query={query}
        fill
        rowId={({ grant }) => grant.id}
        empty={
          <EmptyState
            icon={ChartNoAxesColumn}
            title="Nothing issued yet"
            description="Every grant with its value counts towards the region’s limits here."
          />
        }
      />
    </>
  )
}
