import {
  BadgeDollarSign,
  CalendarClock,
  CircleOff,
  Eye,
  FileDown,
  Image,
  Pencil,
  Plus,
  RefreshCw,
  ShieldCheck,
  Trash2,
  TrendingUp,
} from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { ModuleSettingsButton } from '#core/ui/ModuleSectionHeader.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { StatCard } from '#core/ui/StatCard.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { todayIsoDate } from '../../frame/format/useRegionFormatters.ts'
import { useFigures } from '../../parts/useFigures.ts'
import { useValuations, type Valuation } from '../../records/valuations.ts'
import { exportValuationHistoryCsv, exportValuationTimelinePng } from './exports.ts'
import { RecalcRuns } from './RecalcRuns.tsx'
import { RecalculateDialog } from './RecalculateDialog.tsx'
import { ValuationDialog } from './ValuationDialog.tsx'
import { ValuationSheet } from './ValuationSheet.tsx'
import { ValuationTable } from './ValuationTable.tsx'
import { ValuationTimeline } from './ValuationTimeline.tsx'
import { type ShownValuation, showValuations } from './valuationSeries.ts'

const inks = {
  safe: 'text-success',
  expired: 'text-destructive',
  expiring_soon: undefined,
  superseded: undefined,
  uncertain: undefined,
} as const

/** What a share is worth, by whose word, and how long that holds. */
export default function ValuationTracker() {
  const { company, companyId, canEdit, format, navigate } = useEquity()
  const { formatExactPrice } = useFigures()
  const fixed = useFixed()
  const { query, deleteValuation, setActive, updateValuation } = useValuations(companyId)
  const [view, setView] = useStoredValue<'table' | 'timeline'>(
    `sharewick.valuation_view.${companyId || '_'}`,
    (stored) => (stored === 'timeline' ? 'timeline' : 'table'),
  )
  const [edited, setEdited] = useState<Valuation | 'new'>()
  const [openId, setOpenId] = useState<string>()
  const [selected, setSelected] = useState<string>()
  const [recalculating, setRecalculating] = useState(false)
  const timeline = useRef<HTMLDivElement>(null)

  const today = todayIsoDate()
  const shown = useMemo(() => query.data && showValuations(query.data, today), [query.data, today])
  const inUse = shown?.find(({ is_active }) => is_active)
  const newest = shown?.find(({ status }) => status === 'active')
  const opened = shown?.find(({ id }) => id === openId)
  const isUs = format.profile.code === 'us'
  const activeLabel = isUs ? 'Active 409A' : 'Active'
  const originalOf = ({ id }: ShownValuation) => query.data?.find((row) => row.id === id)

  const add: Command = {
    id: 'valuation.add',
    label: 'Record valuation',
    icon: Plus,
    group: 'Compliance',
    available: canEdit,
    run: () => setEdited('new'),
  }
  const recalculate: Command = {
    id: 'valuation.recalculate',
    label: 'Recalculate grants',
    icon: RefreshCw,
    group: 'Compliance',
    available: canEdit && inUse !== undefined,
    run: () => setRecalculating(true),
  }
  const exportCsv: Command = {
    id: 'valuation.export.csv',
    label: 'Valuation history as CSV',
    icon: FileDown,
    group: 'Compliance',
    available: Boolean(shown?.length),
    run: () => exportValuationHistoryCsv(shown ?? [], company.name),
  }
  const exportPng: Command = {
    id: 'valuation.export.png',
    label: 'Timeline as a picture',
    icon: Image,
    available: Boolean(shown?.length) && view === 'timeline',
    run: () => timeline.current && exportValuationTimelinePng(timeline.current, company.name),
  }
  useCommands([add, recalculate, exportCsv])

  const editCommand = (valuation: ShownValuation): Command => ({
    id: `valuation.edit.${valuation.id}`,
    label: 'Correct',
    icon: Pencil,
    run: () => {
      setOpenId(undefined)
      setEdited(originalOf(valuation))
    },
  })

  const commandsOf = (valuation: ShownValuation): Command[] => {
    const { id, is_active, status } = valuation
    const details: Command = {
      id: `valuation.open.${id}`,
      label: 'View Details',
      icon: Eye,
      run: () => setOpenId(id),
    }
    if (!canEdit) return [details]
    const activate: Command = {
      id: `valuation.activate.${id}`,
      label: isUs ? 'Set as active 409A' : 'Set as active',
      icon: ShieldCheck,
      run: () => setActive(id),
    }
    const supersede: Command = {
      id: `valuation.supersede.${id}`,
      label: 'Mark Superseded',
      icon: CircleOff,
      run: () => updateValuation({ id, status: 'superseded' }),
    }
    return [
      details,
      editCommand(valuation),
      ...(is_active ? [] : [activate]),
      ...(status === 'active' ? [supersede] : []),
      {
        id: `valuation.delete.${id}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        run: async () => {
          const agreed = await confirm({
            title: `Delete the valuation of ${format.formatDate(valuation.valuation_date)}?`,
            description: is_active
              ? 'New grants then follow the latest of the others.'
              : 'Its report is removed too.',
            confirmLabel: 'Delete',
            destructive: true,
          })
          if (!agreed) return
          await deleteValuation(valuation)
          setOpenId((open) => (open === id ? undefined : open))
        },
      },
    ]
  }

  return (
    <>
      {shown && shown.length > 0 && (
        <div className="grid shrink-0 grid-cols-4 max-sm:grid-cols-2 gap-3">
          <StatCard
            icon={BadgeDollarSign}
            label="Value per share"
            value={inUse ? formatExactPrice(inUse.fmv_per_share) : '—'}
            detail={inUse && `Since ${format.formatDate(inUse.valuation_date)}`}
          />
          <StatCard
            icon={ShieldCheck}
            label={isUs ? 'Protection' : 'Standing'}
            value={inUse?.sh.label ?? 'None'}
            detail={inUse && !inUse.sh.hasFormalOpinion ? 'No appraiser’s opinion' : undefined}
            ink={inUse ? inks[inUse.sh.state] : 'text-destructive'}
          />
          <StatCard
            icon={CalendarClock}
            label="Expires"
            value={inUse?.expiry_date ? format.formatDate(inUse.expiry_date) : '—'}
            detail={
              inUse?.sh.daysToExpiry !== undefined && inUse.sh.daysToExpiry > 0
                ? `In ${plural(inUse.sh.daysToExpiry, 'day')}`
                : undefined
            }
          />
          <StatCard
            icon={TrendingUp}
            label="Since the one before"
            value={
              inUse?.deltaPct === undefined
                ? '—'
                : `${inUse.deltaPct >= 0 ? '+' : '−'}${fixed(Math.abs(inUse.deltaPct))}%`
            }
            detail={plural(shown.length, 'valuation')}
            ink={
              inUse?.deltaPct === undefined
                ? undefined
                : inUse.deltaPct >= 0
                  ? 'text-success'
                  : 'text-destructive'
            }
          />
        </div>
      )}
      {inUse && newest && newest.valuation_date > inUse.valuation_date && (
        <Notice
          tone="warning"
          title="A newer valuation is on file"
          actions={
            canEdit && (
              <Button size="sm" variant="outline" onClick={() => setActive(newest.id)}>
                Use it
              </Button>
            )
          }
        >
          New grants and alerts still follow the one of {format.formatDate(inUse.valuation_date)}.
        </Notice>
      )}
      <Toolbar>
        <SegmentedControl
          label="View"
          options={[
            { value: 'table', label: 'Table' },
            { value: 'timeline', label: 'Timeline' },
          ]}
          value={view}
          onValueChange={setView}
        />
        <ModuleSettingsButton
          label="Valuation settings"
          onClick={() => navigate('settings/templates')}
        />
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <DropdownMenu
            align="end"
            trigger={
              <Button variant="outline" size="sm" disabled={!shown?.length}>
                <FileDown aria-hidden />
                Export
              </Button>
            }
          >
            <CommandItem command={exportCsv} />
            <CommandItem command={exportPng} />
          </DropdownMenu>
          {canEdit && (
            <>
              <CommandButton command={recalculate} size="sm" />
              <CommandButton command={add} size="sm" variant="default" />
            </>
          )}
        </div>
      </Toolbar>
      {view === 'timeline' && shown && shown.length > 0 ? (
        <ValuationTimeline
          valuations={shown}
          selected={selected}
          onSelect={setSelected}
          panel={timeline}
        />
      ) : (
        <ValuationTable
          valuations={shown}
          query={query}
          activeLabel={activeLabel}
          commandsOf={commandsOf}
          onOpen={({ id }) => setOpenId(id)}
          onAdd={canEdit ? () => setEdited('new') : undefined}
        />
      )}
      <RecalcRuns />
      {opened && (
        <ValuationSheet
          valuation={opened}
          edit={canEdit ? editCommand(opened) : undefined}
          onClose={() => setOpenId(undefined)}
        />
      )}
      {edited && (
        <ValuationDialog
          valuation={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {recalculating && inUse && (
        <RecalculateDialog valuation={inUse} onClose={() => setRecalculating(false)} />
      )}
    </>
  )
}
